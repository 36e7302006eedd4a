/** The page's only way to the backend's routes. */
export { type ApiOptions, apiFetch, onSessionRefused } from "./api-fetch.ts";
export { BackendError, callBackend, successfulResponse } from "./call-backend.ts";
export { createCatalogue } from "./catalogue.ts";
export { useIdentity } from "./identity.ts";
export { loadDistributionPolicy, offers, useDistributionPolicy, useOffers } from "./policy.ts";
export { streamBackend } from "./stream-backend.ts";
export { uploadFile } from "./upload.ts";
