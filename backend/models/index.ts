/** Manages the person's models: their keys, pictures, connections and errors, and their use by the editors. */
export { contextOf, transportFor } from "./connection.ts";
export { explainFailure } from "./failure-text.ts";
export { LENDING_ROUTES } from "./lending.ts";
export { allModels, modelFor, pictureModelOf, type StoredModel } from "./models.ts";
export { isPictureName, readPicture } from "./pictures.ts";
export { MODEL_ROUTES } from "./routes.ts";
