import { Navigate, Outlet, type RouteObject, useMatches, useParams } from "react-router";
import {
  ArchiveScreen,
  HomeScreen,
  LoginCallbackScreen,
  ModelsScreen,
  NativeSlidesPage,
  NotFoundScreen,
  PATHS,
  PageRoot,
  SignedIn,
  ThreadScreen,
  TrashScreen,
  useTrackPageView,
} from "../conversation/index.ts";

function Root() {
  return (
    <PageRoot>
      <Outlet />
    </PageRoot>
  );
}

function Screen() {
  useTrackPageView(useMatches().at(-1)?.id ?? "");
  return <Outlet />;
}

function OpenThread() {
  const { threadId = "" } = useParams();
  return <ThreadScreen key={threadId} threadId={threadId} />;
}

export const PAGE_ROUTES: RouteObject[] = [
  {
    Component: Root,
    children: [
      {
        element: (
          <SignedIn>
            <Screen />
          </SignedIn>
        ),
        children: [
          { id: "home", path: PATHS.home, Component: HomeScreen },
          { id: "thread", path: PATHS.thread, Component: OpenThread },
          { id: "slides", path: PATHS.slides, Component: NativeSlidesPage },
          { id: "models", path: PATHS.models, Component: ModelsScreen },
          { id: "archive", path: PATHS.archive, Component: ArchiveScreen },
          { id: "trash", path: PATHS.trash, Component: TrashScreen },
          // The guard shows the login; whoever is past it has no business here.
          { id: "login", path: PATHS.login, element: <Navigate to={PATHS.home} replace /> },
        ],
      },
      { path: PATHS.loginCallback, Component: LoginCallbackScreen },
      { path: "*", Component: NotFoundScreen },
    ],
  },
];
