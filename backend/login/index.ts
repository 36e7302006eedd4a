/** Login codes and sessions, which identify the sender of a request. */
export { LoginCodes } from "./codes.ts";
export { holdsDesktopCapability, sessionOf } from "./credentials.ts";
export { LOGIN_ROUTES } from "./routes.ts";
export { LOCAL_USER_ID, sessionRoom } from "./sessions.ts";
