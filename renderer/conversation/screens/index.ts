export { HomeScreen } from "./home-screen.tsx";
export { ThreadScreen } from "./thread-screen.tsx";
