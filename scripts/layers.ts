import { posix } from "node:path";

/**
 * The layers of the program, from the lowest to the highest. A file may import its own layer, and the public modules of
 * those below it.
 */
const LAYERS = [
  "shared/slide-styles",
  "shared/slide-translation",
  "shared/reports",
  "shared/surfaces",
  "shared/desktop",
  "shared/office-tokens",
  "shared/conversation",
  "shared/workbook",
  "shared/agent-tools",
  "ooxml/xml",
  "ooxml/zip",
  "ooxml/package",
  "ooxml/symbols",
  "ooxml/drawing",
  "ooxml/charts",
  "ooxml/word",
  "ooxml",
  "machine",
  "ai-core",
  "pptx-runtime/records",
  "pptx-runtime/file/xml",
  "pptx-runtime/file/package",
  "pptx-runtime/file/model",
  "pptx-runtime/file/patch",
  "pptx-runtime/file/charts",
  "pptx-runtime/file/diagrams",
  "pptx-runtime/file/slides",
  "pptx-runtime/file/document",
  "pptx-runtime/file/deck",
  "pptx-runtime/file/edit",
  "pptx-runtime/file",
  "pptx-runtime/render/tree",
  "pptx-runtime/render/text",
  "pptx-runtime/render/scene3d",
  "pptx-runtime/render/charts",
  "pptx-runtime/render/slide",
  "pptx-runtime/render",
  "pptx-runtime/deck-text",
  "pptx-runtime/paint",
  "pptx-runtime/ops",
  "pptx-runtime/text-fit",
  "pptx-runtime/analysis",
  "pptx-runtime/layout-script",
  "pptx-runtime/agent-ops",
  "pptx-runtime/host-services",
  "pptx-runtime/persistence",
  "pptx-runtime/workspace",
  "pptx-runtime/contract",
  "pptx-runtime/authoring",
  "pptx-runtime/page-service",
  "pptx-runtime/mcp",
  "xlsx-runtime/formulas",
  "xlsx-runtime/numbers",
  "xlsx-runtime/functions",
  "xlsx-runtime/book",
  "xlsx-runtime/file",
  "xlsx-runtime/sidecar",
  "xlsx-runtime/host",
  "xlsx-runtime/mcp",
  "excel-addin",
  "backend/store",
  "backend/base",
  "backend/login",
  "backend/network",
  "backend/web-search",
  "backend/agents",
  "backend/threads",
  "backend/files",
  "backend/interactions",
  "backend/models",
  "backend/skills",
  "backend/office",
  "backend/sites",
  "backend/reports",
  "backend/schedules",
  "backend/tools",
  "backend/connectors",
  "backend/security",
  "backend/feedback",
  "backend/agent-loop",
  "backend/teams",
  "backend/workspaces",
  "backend/turns",
  "backend/scheduler",
  "backend/polish",
  "backend/inspiration",
  "backend/speech",
  "backend/edition",
  "backend/diagnostics",
  "backend/excel-addin",
  "backend/server",
  "backend",
  "main/base",
  "main/services",
  "main/window",
  "main/desktop-bridge",
  "main/shell",
  "main/pet",
  "main/editor-surface",
  "main/slides/ai",
  "main/slides/ipc",
  "main/slides/host",
  "main/workbooks/host",
  "main/slides/surface",
  "main/workbooks/surface",
  "main/slides/standalone",
  "main/workbooks/standalone",
  "main/launcher",
  "bridges",
  "renderer/ui-kit",
  "renderer/icon-library",
  "renderer/shape-names",
  "renderer/metafiles",
  "renderer/sheet-drawings",
  "renderer/rich-content",
  "renderer/previews",
  "renderer/close-dialog",
  "renderer/slides",
  "renderer/workbook/fonts",
  "renderer/workbook/grid",
  "renderer/workbook/journal",
  "renderer/workbook/view",
  "renderer/workbook/reading",
  "renderer/workbook/formulas",
  "renderer/workbook/features",
  "renderer/workbook/protection",
  "renderer/workbook/recording",
  "renderer/workbook/loader",
  "renderer/workbook/numbers",
  "renderer/workbook/grid-extensions",
  "renderer/workbook/dialogs",
  "renderer/workbook/plans",
  "renderer/workbook/drawings",
  "renderer/workbook/untitled",
  "renderer/workbook/tables",
  "renderer/workbook/pivots",
  "renderer/workbook/visuals",
  "renderer/workbook/outline",
  "renderer/workbook/saving",
  "renderer/workbook/agents",
  "renderer/workbook/panels",
  "renderer/workbook/ribbon",
  "renderer/workbook/window",
  "renderer/workbook",
  "renderer/conversation/base",
  "renderer/conversation/desktop",
  "renderer/conversation/backend-access",
  "renderer/conversation/web-files",
  "renderer/conversation/diagnostics",
  "renderer/conversation/socket",
  "renderer/conversation/agents",
  "renderer/conversation/notices",
  "renderer/conversation/screen-kit",
  "renderer/conversation/session",
  "renderer/conversation/file-face",
  "renderer/conversation/picked-messages",
  "renderer/conversation/threads",
  "renderer/conversation/models",
  "renderer/conversation/interactions",
  "renderer/conversation/chat",
  "renderer/conversation/follow-ups",
  "renderer/conversation/speech",
  "renderer/conversation/panel",
  "renderer/conversation/online-shares",
  "renderer/conversation/exports",
  "renderer/conversation/spaces",
  "renderer/conversation/browser",
  "renderer/conversation/sites",
  "renderer/conversation/surfaces",
  "renderer/conversation/slides",
  "renderer/conversation/workbooks",
  "renderer/conversation/previews",
  "renderer/conversation/documents",
  "renderer/conversation/outline",
  "renderer/conversation/files",
  "renderer/conversation/attachments",
  "renderer/conversation/extensions",
  "renderer/conversation/composer",
  "renderer/conversation/updates",
  "renderer/conversation/settings",
  "renderer/conversation/messages",
  "renderer/conversation/teams",
  "renderer/conversation/shares",
  "renderer/conversation/channels",
  "renderer/conversation/experts",
  "renderer/conversation/inspiration",
  "renderer/conversation/schedule",
  "renderer/conversation/wishes",
  "renderer/conversation/pet",
  "renderer/conversation/sidebar",
  "renderer/conversation/screens",
  "renderer/conversation/frame",
  "renderer/conversation",
  "renderer/pages",
  "splash",
  "recovery",
  "pet",
];

/** All layers. The shared helpers and contracts are below all others, and the entry is above them. */
const ALL_LAYERS = ["shared", ...LAYERS, "entry.ts"];

/** The layers that pages can load completely. Of any other layer, they can only load its module `portable.ts`. */
const FOR_PAGES =
  /^(shared|ai-core|bridges|renderer|splash|recovery|pet|xlsx-runtime\/(formulas|numbers|book)|pptx-runtime\/(records|paint|contract|analysis|layout-script|agent-ops))\/|\/portable\.ts$/;

/**
 * Matches tests, benchmarks, their helpers and scripts. They may import anything, but the program can't import them.
 */
const FOR_DEVELOPERS = /\.(test|bench|config)\.tsx?$|(^|\/)testing\/|^(scripts|e2e)\//;

export function isForPages(file: string): boolean {
  return FOR_PAGES.test(file) && !FOR_DEVELOPERS.test(file);
}

function layerOf(file: string): string | undefined {
  if (file === "entry.ts") return file;
  // A nested layer is in the list before the folder that contains it, so the first match is the innermost one.
  return /^packages\/[^/]+/.exec(file)?.[0] ?? [...LAYERS, "shared"].find((layer) => file.startsWith(`${layer}/`));
}

/** Describes what is wrong with an import of the relative `specifier` in `file`. Undefined if it is allowed. */
export function importProblem(file: string, specifier: string): string | undefined {
  if (FOR_DEVELOPERS.test(file)) return undefined;
  const target = posix.join(posix.dirname(file), specifier);
  if (target === "package.json") return undefined;
  if (FOR_DEVELOPERS.test(target)) return "that is for tests and tools only";
  const from = layerOf(file);
  const to = layerOf(target);
  if (!from || !to) return "one of the two belongs to no layer";
  if (from === to) return undefined;
  if (from.startsWith("packages/")) return "a package imports nothing of the project";
  if (to.startsWith("packages/")) return "a package is imported by its name";
  if (target.startsWith("backend/") && !file.startsWith("backend/")) return "the backend is a program of its own";
  if (ALL_LAYERS.indexOf(to) > ALL_LAYERS.indexOf(from)) return `${to} is a higher layer than ${from}`;
  const owner = LAYERS.find((layer) => to.startsWith(`${layer}/`) && !file.startsWith(`${layer}/`)) ?? to;
  const isPublic =
    target === `${owner}/index.ts` || target === `${owner}/portable.ts` || target === `${to}/portable.ts`;
  return isPublic ? undefined : `import the public module, ${owner}/index.ts`;
}
