/** The conversation's frame and screens, for the page's router. */
export { useTrackPageView } from "./diagnostics/index.ts";
export { EditExpertScreen, ExpertScreen, ExpertsScreen, NewExpertScreen } from "./experts/index.ts";
export { ExtensionScreen } from "./extensions/index.ts";
export { NotFoundScreen } from "./frame/error-screens.tsx";
export { PageRoot } from "./frame/page-root.tsx";
export { PageLoadingFallback } from "./frame/plain-screen.tsx";
export { SignedIn } from "./frame/signed-in.tsx";
export { InspirationScreen } from "./inspiration/index.ts";
export { ModelsScreen } from "./models/page/models-screen.tsx";
export { followRouter, PATHS } from "./navigation.ts";
export { SchedulePage } from "./schedule/index.ts";
export { HomeScreen, ThreadPanes } from "./screens/index.ts";
export { LoginCallbackScreen, LoginGuard } from "./session/index.ts";
export { SitePreviewPage, SitesPage } from "./sites/index.ts";
export { NativeSlidesPage } from "./slides/index.ts";
export { ArchiveScreen, TrashScreen } from "./threads/shelf-screens.tsx";
