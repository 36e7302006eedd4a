/**
 * Lets people pick messages for sharing. This folder doesn't depend on how messages are rendered, so that the message
 * list can use it.
 */
export { GroupSelection } from "./group-selection.tsx";
export { pickGroups, startSharing, stopSharing, useIsSharing, useShareSelection } from "./selection.ts";
export { ShareToggle } from "./share-toggle.tsx";
