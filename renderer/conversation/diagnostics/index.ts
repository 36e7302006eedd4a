/** Observations of the page itself. They don't change its behaviour, and their failures go unnoticed. */
export { trackAnalyticsEvent, useTrackPageView } from "./analytics.ts";
export { BUILD_VERSION, compareVersions } from "./build-version.ts";
export { useTrackExposure } from "./exposure.ts";
export { logRouteError } from "./route-errors.ts";
export { applyDebugCaptureSetting, recordSocketDiagnostic } from "./socket-capture.ts";
