import { posix } from "node:path";

/** The floors of the house, lowest first. A file may import its own floor, and the faces of those below. */
const FLOORS = [
  "shared",
  "pptx-runtime/pptx-engine/xml",
  "pptx-runtime/pptx-engine/package",
  "pptx-runtime/pptx-engine/model",
  "pptx-runtime/pptx-engine/patch",
  "pptx-runtime/pptx-engine/charts",
  "pptx-runtime/pptx-engine/diagrams",
  "pptx-runtime/pptx-engine/slides",
  "pptx-runtime/pptx-engine/document",
  "pptx-runtime/pptx-engine/deck",
  "pptx-runtime/pptx-engine/edit",
  "pptx-runtime/pptx-engine",
  "pptx-runtime/pptx-render/geometry",
  "pptx-runtime/pptx-render/tree",
  "pptx-runtime/pptx-render/text",
  "pptx-runtime/pptx-render/scene3d",
  "pptx-runtime/pptx-render/charts",
  "pptx-runtime/pptx-render/slide",
  "pptx-runtime/pptx-render",
  "pptx-runtime/src/engine",
  "pptx-runtime/src/text-fit",
  "pptx-runtime/src/host-services",
  "pptx-runtime/src/persistence",
  "pptx-runtime/src/core",
];

/** Tests, benchmarks, what they share and the scripts may import anything; the program imports none of them. */
const FOR_DEVELOPERS = /\.(test|bench|config)\.tsx?$|(^|\/)testing\/|^scripts\//;

function floorOf(file: string): string | undefined {
  // Inner floors stand before the folder that holds them, so the first match is the innermost.
  return /^packages\/[^/]+/.exec(file)?.[0] ?? FLOORS.find((floor) => file.startsWith(`${floor}/`));
}

/** What is wrong with `file` importing the relative `specifier`, if anything. */
export function importProblem(file: string, specifier: string): string | undefined {
  if (FOR_DEVELOPERS.test(file)) return undefined;
  const target = posix.join(posix.dirname(file), specifier);
  if (FOR_DEVELOPERS.test(target)) return "that is for tests and tools only";
  const from = floorOf(file);
  const to = floorOf(target);
  if (!from || !to) return "one of the two stands on no floor";
  if (from === to) return undefined;
  if (from.startsWith("packages/")) return "a package imports nothing of the project";
  if (to.startsWith("packages/")) return "a package is imported by its name";
  if (FLOORS.indexOf(to) > FLOORS.indexOf(from)) return `${to} stands above ${from}`;
  const enclosing = FLOORS.find((floor) => to.startsWith(`${floor}/`) && !file.startsWith(`${floor}/`));
  const face = `${enclosing ?? to}/index.ts`;
  return target === face ? undefined : `import the face, ${face}`;
}
