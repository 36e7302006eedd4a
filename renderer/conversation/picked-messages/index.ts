/** Picking messages to hand on. It knows nothing of how they are drawn, so that their list can use it. */
export { GroupSelection } from "./group-selection.tsx";
export { pickGroups, startSharing, stopSharing, useIsSharing, useShareSelection } from "./selection.ts";
export { ShareToggle } from "./share-toggle.tsx";
