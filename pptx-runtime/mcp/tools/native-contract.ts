/** Compares a deck with what was agreed for it. */
import { isDeepStrictEqual } from "node:util";
import { z } from "zod";
import { ptToPx } from "../../analysis/index.ts";
import { sourceText } from "../../authoring/index.ts";
import type { ElementState, SlideState } from "../../workspace/index.ts";

const FONT_TOLERANCE_PX = 2;
const EAST_ASIAN = /[\u2e80-\u9fff\uf900-\ufaff]/;

const roleSchema = z.object({
  slideId: z.string().min(1),
  elementId: z.string().min(1),
  type: z.string().optional().describe("The element's type as read_slide names it."),
  text: z.string().optional().describe("Its whole text, paragraphs joined by line breaks."),
  fontSizePx: z.number().positive().optional().describe("Every run must state a size within 2 px of this."),
  eastAsianFont: z.string().min(1).optional().describe("Every run with CJK text must state this eaFont."),
});

export const nativeContractFields = {
  expectedDocumentId: z.string().optional(),
  slideIds: z.array(z.string().min(1)).min(1).describe("The approved roster: every slideId, in order."),
  roles: z.array(roleSchema).default([]).describe("Elements that must exist, with what is required of each."),
  excludedKinds: z.array(z.string()).default([]).describe('Element types that must not occur, such as "picture".'),
  requireNotes: z.boolean().default(false).describe("Every page must have speaker notes."),
};

type Role = z.infer<typeof roleSchema>;
type Contract = z.infer<z.ZodObject<typeof nativeContractFields>>;

interface Issue {
  readonly code: string;
  readonly message: string;
  readonly slideId?: string;
  readonly elementId?: string;
}

/** Checks a deck. `factor` is the number of EMU for each pixel. */
export function checkNativeContract(contract: Contract, states: readonly SlideState[], factor: number) {
  const issues: Issue[] = [];
  const roster = states.map(({ slideId }) => slideId);
  if (!isDeepStrictEqual(roster, contract.slideIds)) {
    issues.push({
      code: "page-roster",
      message: "Actual slide count/order/identity differs from the approved roster.",
    });
  }
  for (const state of states) issues.push(...pageIssues(contract, state));
  for (const role of contract.roles) {
    const { slideId, elementId } = role;
    const element = elementsOf(states[roster.indexOf(slideId)]).find(
      ({ id, aliases }) => id === elementId || aliases.includes(elementId),
    );
    for (const issue of roleIssues(role, element, factor)) issues.push({ ...issue, slideId, elementId });
  }
  return { passed: issues.length === 0, issues, checkedPages: states.length, checkedRoles: contract.roles.length };
}

function elementsOf(state: SlideState | undefined): ElementState[] {
  return state ? [...state.elements, ...(state.inheritedElements ?? [])] : [];
}

function* pageIssues({ requireNotes, excludedKinds }: Contract, state: SlideState): Generator<Issue> {
  const { slideId, notes } = state;
  if (requireNotes && !notes?.trim()) yield { code: "notes-required", message: "Speaker notes are missing.", slideId };
  for (const { id: elementId, type } of elementsOf(state)) {
    if (!excludedKinds.includes(type)) continue;
    yield { code: "excluded-kind", message: `Excluded object kind ${type} is present.`, slideId, elementId };
  }
}

function* roleIssues(role: Role, element: ElementState | undefined, factor: number): Generator<Issue> {
  if (!element) return yield { code: "role-missing", message: "Approved role object is missing." };
  const { type = element.type, text, fontSizePx, eastAsianFont } = role;
  const { paragraphs = [] } = element;
  const runs = paragraphs.flatMap((paragraph) => paragraph.runs);
  const breaks = (holds: (run: (typeof runs)[number]) => boolean) => runs.length === 0 || !runs.every(holds);
  const isNear = (pt: number | undefined, px: number) =>
    pt !== undefined && Math.abs(ptToPx(pt, factor) - px) <= FONT_TOLERANCE_PX;

  if (type !== element.type) yield { code: "role-type", message: `Expected ${type}, received ${element.type}.` };
  if (text !== undefined && text !== sourceText(paragraphs)) {
    yield { code: "role-text", message: "Actual text differs from the bound role text." };
  }
  if (fontSizePx && breaks((run) => !run.text.trim() || isNear(run.fontSize, fontSizePx))) {
    yield { code: "role-font-size", message: "Explicit source font sizes fall outside the approved ±2px role band." };
  }
  if (eastAsianFont && breaks((run) => !EAST_ASIAN.test(run.text) || run.eaFont === eastAsianFont)) {
    yield { code: "role-east-asian-font", message: "A CJK run lacks the approved explicit East Asian font slot." };
  }
}
