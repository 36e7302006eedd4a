/**
 * Runs a script for a slide. Its edit functions only record changes, and the caller applies either all of them or none.
 */
import { compact, errorMessage, mapValues } from "../../../shared/index.ts";
import { editable, findNodeInfo, type NodeInfo } from "../../analysis/index.ts";
import type { ScriptBox, ScriptEdit } from "../../ops/index.ts";
import { type HostFunction, interpretLayoutScript } from "../interpret.ts";
import { Budget } from "../language/budget.ts";
import { toText } from "../language/conversions.ts";
import { displayText, joinTexts } from "../language/data.ts";
import type { Value } from "../language/values.ts";
import {
  type EditCall,
  knownFieldsOf,
  readFill,
  readNumber,
  readParagraphs,
  readStroke,
  readStyle,
  refuse,
} from "./arguments.ts";

const MAX_LOG_LINES = 50;
const BOX_FIELDS = ["x", "y", "w", "h", "rotation"] as const;

/** A script's result. After a failure there are no changes, but the lines logged until then. */
interface LayoutScriptResult {
  /** The boxes of all elements that the script used, in the order of their first use. */
  readonly ops: ScriptBox[];
  readonly edits: ScriptEdit[];
  readonly logs: string[];
  readonly returned?: string;
  readonly error?: string;
}

type BoxFunction = (call: EditCall, box: ScriptBox, args: Value[]) => ScriptBox;
type EditFunction = (call: EditCall, target: Pick<ScriptBox, "id" | "groupId">, value: Value) => ScriptEdit;

const BOX_FUNCTIONS: Readonly<Record<string, BoxFunction>> = {
  setBox(call, box, [patch]) {
    const fields = knownFieldsOf(call, patch, BOX_FIELDS);
    const next = { ...box };
    for (const key of BOX_FIELDS) {
      if (fields[key] !== undefined) next[key] = readNumber(call, key, fields[key]);
    }
    // A straight line has no height or no width, and can keep that.
    const isTooSmall = (key: "w" | "h") => next[key] < 1 && next[key] !== box[key];
    return isTooSmall("w") || isTooSmall("h") ? refuse(call, "w/h must be ≥ 1px") : next;
  },
  moveBy: (call, box, [dx, dy]) => ({
    ...box,
    x: box.x + readNumber(call, "dx", dx),
    y: box.y + readNumber(call, "dy", dy),
  }),
  resizeBy: (call, box, [dw, dh]) => ({
    ...box,
    w: Math.max(1, box.w + readNumber(call, "dw", dw)),
    h: Math.max(1, box.h + readNumber(call, "dh", dh)),
  }),
};

const EDIT_FUNCTIONS: Readonly<Record<string, EditFunction>> = {
  setText: (call, target, content) => ({ kind: "text", ...target, paragraphs: readParagraphs(call, content) }),
  setStyle: (call, target, patch) => ({ kind: "style", ...target, style: readStyle(call, patch) }),
  setFill: (call, target, fill) => ({ kind: "fill", ...target, fill: readFill(call, fill) }),
  setStroke: (call, target, stroke) => ({ kind: "stroke", ...target, stroke: readStroke(call, stroke) }),
};

/**
 * Runs a script. Never throws. The script has the elements in `listed` as `els`. For all others, it is told why it
 * can't change them.
 */
export function runLayoutScript(
  code: string,
  elements: readonly NodeInfo[],
  canvas: { readonly w: number; readonly h: number },
  fontPxToPt: (px: number) => number,
  listed = elements,
): LayoutScriptResult {
  const boxes = new Map<string, ScriptBox>();
  const edits: ScriptEdit[] = [];
  const logs: string[] = [];
  const budget = new Budget();

  /** The element for a call, with its box after the earlier calls of the script. */
  const begin = (name: string, idValue: Value) => {
    const id = toText(idValue, budget);
    const { x, y, w, h, rotation, groupId } = requireEditable(name, id, elements);
    const target = compact({ id, groupId });
    return {
      call: { name: `${name}("${id}")`, budget, fontPxToPt },
      target,
      box: boxes.get(id) ?? { ...target, x, y, w, h, rotation },
    };
  };
  const functions: Record<string, HostFunction> = {
    ...mapValues(
      BOX_FUNCTIONS,
      (change, name): HostFunction =>
        ([id, ...args]) => {
          const { call, box } = begin(name, id);
          boxes.set(box.id, change(call, box, args));
        },
    ),
    ...mapValues(
      EDIT_FUNCTIONS,
      (edit, name): HostFunction =>
        ([id, value]) => {
          const { call, target } = begin(name, id);
          edits.push(edit(call, target, value));
        },
    ),
    log(values) {
      if (logs.length < MAX_LOG_LINES)
        logs.push(
          joinTexts(
            values.map((value) => displayText(value, budget)),
            " ",
            budget,
          ),
        );
    },
  };

  try {
    const returned = interpretLayoutScript(code, { data: { els: listed, canvas }, functions }, budget);
    return {
      ops: [...boxes.values()],
      edits,
      logs,
      ...(returned !== undefined && { returned: displayText(returned, budget) }),
    };
  } catch (error) {
    // Callers recognise a failure by its message, but a script can throw an empty one.
    return { ops: [], edits: [], logs, error: errorMessage(error) || "the script threw without a message" };
  }
}

function requireEditable(name: string, id: string, elements: readonly NodeInfo[]): NodeInfo {
  const element = findNodeInfo(elements, id);
  if (!element) throw new Error(`${name}: element "${id}" does not exist (see the ids in els)`);
  if (editable(element)) return element;
  if (element.diagram)
    throw new Error(`${name}: "${id}" is part of a SmartArt diagram (read-only); operate on the diagram as a whole`);
  throw new Error(
    element.locked
      ? `${name}: "${id}" is a layout decoration element, read-only and unmodifiable`
      : `${name}: "${id}" is nested inside a sub-group (read-only); ungroup_element the outer group first, or operate on the sub-group as a whole`,
  );
}
