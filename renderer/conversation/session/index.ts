/** The signed-in person, and the screens for signing in. */
export { useIdentity as useUser } from "../backend-access/index.ts";
export { LoginCallbackScreen } from "./login-callback-screen.tsx";
export { LoginGuard } from "./login-guard.tsx";
export { checkSession, logoutAndRedirect, useLoggedOut } from "./login-state.ts";
