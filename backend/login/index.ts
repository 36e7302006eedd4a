/** Codes and sessions: who a request comes from. */
export { LoginCodes } from "./codes.ts";
export { holdsDesktopCapability, sessionOf } from "./credentials.ts";
export { LOGIN_ROUTES } from "./routes.ts";
export { LOCAL_USER_ID, sessionRoom } from "./sessions.ts";
