/** Teams at work. Who does what is shown below their reply, and in the panel beside the thread. */
export { OverviewButton, useOverviewTab } from "./overview/team-overview.tsx";
export { followTeamRuns } from "./runtime-store.ts";
export { TeamWork } from "./team-work.tsx";
