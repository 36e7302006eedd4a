import { lazy, Suspense, useEffect } from "react";
import { Navigate, Outlet, type RouteObject, useMatches } from "react-router";
import { ended } from "../../shared/index.ts";
import {
  LoginCallbackScreen,
  LoginGuard,
  NotFoundScreen,
  PATHS,
  PageLoadingFallback,
  PageRoot,
  useTrackPageView,
} from "../conversation/index.ts";

// Asked for at once, but run only when the page has asked who is signed in.
const firstScreen = import("./first-screen.tsx");
const SignedIn = lazy(async () => ({ default: (await firstScreen).SignedIn }));
const HomeScreen = lazy(async () => ({ default: (await firstScreen).HomeScreen }));

const loadLaterScreens = () => import("./later-screens.tsx");

function later(name: keyof Awaited<ReturnType<typeof loadLaterScreens>>) {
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
  // Ahead of the first need, so that going to another screen doesn't wait for the services.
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
            <Suspense fallback={<PageLoadingFallback />}>
              <SignedIn>
                <Screen />
              </SignedIn>
            </Suspense>
          </LoginGuard>
        ),
        children: [
          { id: "home", path: PATHS.home, Component: HomeScreen },
          { id: "thread", path: PATHS.thread, Component: later("OpenThread") },
          { id: "slides", path: PATHS.slides, Component: later("NativeSlidesPage") },
          { id: "experts", path: PATHS.experts, Component: later("ExpertsScreen") },
          { id: "newExpert", path: PATHS.newExpert, Component: later("NewExpertScreen") },
          { id: "expert", path: PATHS.expert, Component: later("ExpertScreen") },
          { id: "editExpert", path: PATHS.editExpert, Component: later("EditExpertScreen") },
          { id: "extension", path: PATHS.extension, Component: later("ExtensionScreen") },
          { id: "schedule", path: PATHS.schedule, Component: later("SchedulePage") },
          { id: "models", path: PATHS.models, Component: later("ModelsScreen") },
          { id: "archive", path: PATHS.archive, Component: later("ArchiveScreen") },
          { id: "trash", path: PATHS.trash, Component: later("TrashScreen") },
          // The guard shows the login; whoever is past it has no business here.
          { id: "login", path: PATHS.login, element: <Navigate to={PATHS.home} replace /> },
        ],
      },
      { path: PATHS.loginCallback, Component: LoginCallbackScreen },
      { path: "*", Component: NotFoundScreen },
    ],
  },
];
