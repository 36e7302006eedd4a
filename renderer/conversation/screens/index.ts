export { HomeScreen } from "./home-screen.tsx";
export { ThreadPanes } from "./thread-panes.tsx";
