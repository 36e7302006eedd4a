/** The page's address, and how code outside React changes it. */
import { type DataRouter, matchPath } from "react-router";
import { create } from "zustand";

export const PATHS = {
  home: "/",
  inspiration: "/inspiration",
  thread: "/thread/:threadId",
  ownDocuments: "/slides",
  models: "/models",
  experts: "/experts",
  newExpert: "/experts/new",
  expert: "/experts/:expertId",
  editExpert: "/experts/:expertId/edit",
  extension: "/extension",
  channels: "/channels",
  schedule: "/schedule",
  sites: "/mypages",
  site: "/mypages/:appId",
  cloudDocuments: "/documents",
  wishes: "/wishes",
  archive: "/archive",
  trash: "/trash",
  login: "/login",
  loginCallback: "/login/callback",
  /** Services return to this address through a link of the system's, after the person has signed in there. */
  connectorCallback: "/connector/callback",
} as const;

export const usePath = create<string>(() => PATHS.home);
let router: DataRouter | undefined;

/** The thread that was open last. It stays the same while another screen is shown. */
export const useLastThreadId = create<string | undefined>(() => undefined);

export function followRouter(next: DataRouter): void {
  router = next;
  const follow = ({ location: { pathname } }: DataRouter["state"]) => {
    usePath.setState(pathname);
    const threadId = threadIdIn(pathname);
    if (threadId) useLastThreadId.setState(threadId);
  };
  follow(next.state);
  next.subscribe(follow);
}

export function navigateTo(path: string, options?: { readonly replace?: boolean }): void {
  void router?.navigate(path, options);
}

export function threadPath(threadId: string): string {
  return `/thread/${encodeURIComponent(threadId)}`;
}

/** The address of a site that fills the window. */
export function sitePath(appId: string): string {
  return `${PATHS.sites}/${encodeURIComponent(appId)}`;
}

/** The address of the form for a new expert, filled in with one of the market. */
export function newExpertPath(marketExpertId: string): string {
  return `${PATHS.newExpert}?from=${encodeURIComponent(marketExpertId)}`;
}

export function expertPath(expertId: string): string {
  return `${PATHS.experts}/${encodeURIComponent(expertId)}`;
}

/** The address of the experts' list with the person's teams. */
export const TEAMS_PATH = `${PATHS.experts}?view=teams`;

/** The address of the list of skills, on the screen for everything that extends agents. */
export const SKILLS_PATH = `${PATHS.extension}?tab=skills`;
export const CONNECTORS_PATH = `${PATHS.extension}?tab=connectors`;

export function skillPath(name: string): string {
  return `${SKILLS_PATH}&skill=${encodeURIComponent(name)}`;
}

export function editExpertPath(expertId: string): string {
  return `${expertPath(expertId)}/edit`;
}

function threadIdIn(path: string): string | undefined {
  return matchPath(PATHS.thread, path)?.params.threadId;
}

export function openThreadId(): string | undefined {
  return threadIdIn(usePath.getState());
}

export function useOpenThreadId(): string | undefined {
  return usePath(threadIdIn);
}
