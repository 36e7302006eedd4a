import { lazy, Suspense, useEffect } from "react";
import { Navigate, Outlet, type RouteObject, useMatches } from "react-router";
import { ended } from "../../shared/index.ts";
import {
  LoginCallbackScreen,
  LoginGuard,
  NotFoundScreen,
  Offered,
  PATHS,
  PageLoadingFallback,
  PageRoot,
  useTrackPageView,
} from "../conversation/index.ts";
import { later } from "../ui-kit/index.ts";

// The script is requested at once, and rendered when it is known who is signed in.
const firstScreen = import("./first-screen.tsx");
const SignedIn = later(
  firstScreen.then((screen) => screen.SignedIn),
  () => <PageLoadingFallback />,
);
const HomeScreen = later(firstScreen.then((screen) => screen.HomeScreen));

const loadLaterScreens = () => import("./later-screens.tsx");

function laterScreen(name: keyof Awaited<ReturnType<typeof loadLaterScreens>>) {
  return lazy(async () => ({ default: (await loadLaterScreens())[name] }));
}

function Root() {
  return (
    <PageRoot>
      <Outlet />
    </PageRoot>
  );
}

function Screen() {
  useTrackPageView(useMatches().at(-1)?.id ?? "");
  // The other screens are loaded before they are needed, so that opening one doesn't wait for the services.
  useEffect(() => void requestIdleCallback(() => void ended(loadLaterScreens())), []);
  return (
    <Suspense>
      <Outlet />
    </Suspense>
  );
}

export const PAGE_ROUTES: RouteObject[] = [
  {
    Component: Root,
    children: [
      {
        element: (
          <LoginGuard>
            <SignedIn>
              <Screen />
            </SignedIn>
          </LoginGuard>
        ),
        children: [
          { id: "home", path: PATHS.home, Component: HomeScreen },
          { id: "thread", path: PATHS.thread, Component: laterScreen("OpenThread") },
          { id: "slides", path: PATHS.ownDocuments, Component: laterScreen("DocumentsPage") },
          { id: "experts", path: PATHS.experts, Component: laterScreen("ExpertsScreen") },
          { id: "newExpert", path: PATHS.newExpert, Component: laterScreen("NewExpertScreen") },
          { id: "expert", path: PATHS.expert, Component: laterScreen("ExpertScreen") },
          { id: "editExpert", path: PATHS.editExpert, Component: laterScreen("EditExpertScreen") },
          { id: "inspiration", path: PATHS.inspiration, Component: laterScreen("InspirationScreen") },
          { id: "extension", path: PATHS.extension, Component: laterScreen("ExtensionScreen") },
          { id: "schedule", path: PATHS.schedule, Component: laterScreen("SchedulePage") },
          { id: "sites", path: PATHS.sites, Component: laterScreen("SitesPage") },
          { id: "site", path: PATHS.site, Component: laterScreen("SitePreviewPage") },
          { id: "models", path: PATHS.models, Component: laterScreen("ModelsScreen") },
          { id: "archive", path: PATHS.archive, Component: laterScreen("ArchiveScreen") },
          { id: "trash", path: PATHS.trash, Component: laterScreen("TrashScreen") },
          {
            element: <Offered feature="messagingChannels" />,
            children: [{ id: "channels", path: PATHS.channels, Component: laterScreen("ChannelsPage") }],
          },
          {
            element: <Offered feature="cloudDocuments" />,
            children: [{ id: "documents", path: PATHS.cloudDocuments, Component: laterScreen("TessaryPage") }],
          },
          {
            element: <Offered feature="wishWall" />,
            children: [{ id: "wishes", path: PATHS.wishes, Component: laterScreen("WishWallPage") }],
          },
          {
            id: "connectorCallback",
            path: PATHS.connectorCallback,
            Component: laterScreen("ConnectorCallbackScreen"),
          },
          // The login itself is shown by the guard above. Anybody who is already signed in is sent to the home screen.
          { id: "login", path: PATHS.login, element: <Navigate to={PATHS.home} replace /> },
        ],
      },
      { path: PATHS.loginCallback, Component: LoginCallbackScreen },
      { path: "*", Component: NotFoundScreen },
    ],
  },
];
