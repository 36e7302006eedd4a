/** The basis for everything on the page: its address, state that survives a reload, and the end of subscriptions. */
export {
  CONNECTORS_PATH,
  editExpertPath,
  expertPath,
  followRouter,
  navigateTo,
  newExpertPath,
  openThreadId,
  PATHS,
  SKILLS_PATH,
  sitePath,
  skillPath,
  TEAMS_PATH,
  threadPath,
  useLastThreadId,
  useOpenThreadId,
  usePath,
} from "./navigation.ts";
export { stopAll } from "./stop-all.ts";
export { storedState } from "./stored-state.ts";
