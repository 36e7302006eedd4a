/** The person's models: the list, the active one, and how a model is shown. */
export { chooseModel, useActiveModel } from "./active-model.ts";
export { addFirstModel, hasNoModel } from "./first-model.tsx";
export { ModelBadge, ModelIcon } from "./model-badge.tsx";
export { followModels, loadModels, useModels } from "./model-list.ts";
export { ModelsScreen } from "./page/models-screen.tsx";
