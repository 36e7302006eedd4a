/** The person's models: their keys, their pictures, the connection to them, and why that failed. */
export { transportFor } from "./connection.ts";
export { explainFailure } from "./failure-text.ts";
export { allModels, modelFor, type StoredModel } from "./models.ts";
export { isPictureName, keepingPictures, PICTURE_DROPPED, readPicture, sparingPictures } from "./pictures.ts";
export { MODEL_ROUTES } from "./routes.ts";
