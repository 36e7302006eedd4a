export { Sidebar } from "./sidebar.tsx";
export { makeRoomForEditor } from "./sidebar-state.ts";
