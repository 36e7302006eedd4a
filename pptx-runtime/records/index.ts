/** The schemas of what the slides page and the main process exchange: positions, texts, paints, charts and others. */
export * from "./ai.ts";
export * from "./charts.ts";
export * from "./deck.ts";
export * from "./editable-text.ts";
export * from "./geometry.ts";
export * from "./op-fields.ts";
export * from "./paint.ts";
export * from "./scalars.ts";
export * from "./shell.ts";
export * from "./show.ts";
export * from "./tables.ts";
export * from "./text.ts";
