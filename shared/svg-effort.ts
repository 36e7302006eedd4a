/**
 * Limits the effort for drawing an SVG. A few hundred bytes can use a shape ten times, that group ten times again, and
 * so on. Drawing it would block the whole window, because a picture can't be interrupted.
 */

const MAX_DRAWN = 1_000_000;
/** The maximum nesting, since parsers and renderers are recursive. */
const MAX_DEPTH = 500;

// These patterns run in linear time for any input.
const TAG =
  /<!--[\s\S]*?(?:-->|$)|<!\[CDATA\[[\s\S]*?(?:\]\]>|$)|<(\/?)([a-z][\w:.-]*)((?:"[^"]*"|'[^']*'|[^'"<>])*)>/gi;
const ATTRIBUTE = /(?<![\w:.-])([\w:.-]+)\s*=\s*(?:"([^"]*)"|'([^']*)')/g;
const STYLE = /<style[^<>]*>([\s\S]*?)(?:<\/style|$)/gi;
/** References to fills, masks, markers, filters and the like, which are drawn for each shape that uses them. */
const NAMED = /url\(\s*["']?#([^"')\s]+)/g;

interface SvgNode {
  readonly names: readonly string[];
  readonly children: SvgNode[];
  readonly references: string[];
  drawn?: number;
}

/** The ids that a style sheet refers to, by the tags, classes and ids of its selectors. */
function referencesInStyles(svg: string): Map<string, string[]> {
  const found = new Map<string, string[]>();
  for (const [, css = ""] of svg.matchAll(STYLE)) {
    for (const [selectors = "", body = ""] of css.split("}").map((rule) => rule.split("{").slice(-2))) {
      const references = Array.from(body.matchAll(NAMED), ([, id = ""]) => id);
      if (references.length === 0) continue;
      for (const [name] of selectors.matchAll(/[.#]?[\w-]+|\*/g)) {
        found.set(name, [...(found.get(name) ?? []), ...references]);
      }
    }
  }
  return found;
}

function nodeOf(tag: string, attributes: string, styles: ReadonlyMap<string, readonly string[]>): SvgNode {
  const names = [tag, "*"];
  const references: string[] = [];
  for (const [, name = "", double, single = ""] of attributes.matchAll(ATTRIBUTE)) {
    const value = double ?? single;
    if (name === "id") names.push(`#${value}`);
    if (name === "class") names.push(...value.split(/\s+/).map((one) => `.${one}`));
    if (/(^|:)href$/.test(name) && value.trim().startsWith("#")) references.push(value.trim().slice(1));
    references.push(...Array.from(value.matchAll(NAMED), ([, id = ""]) => id));
  }
  if (styles.size > 0) references.push(...names.flatMap((name) => styles.get(name) ?? []));
  return { names, children: [], references };
}

export function isSvgDrawable(svg: string): boolean {
  const styles = referencesInStyles(svg);
  const root: SvgNode = { names: [], children: [], references: [] };
  const byId = new Map<string, SvgNode>();
  const open = [root];
  for (const [, isEnd, tag, attributes = ""] of svg.matchAll(TAG)) {
    if (!tag) continue;
    if (isEnd) {
      if (open.length > 1) open.pop();
      continue;
    }
    const node = nodeOf(tag, attributes, styles);
    open.at(-1)?.children.push(node);
    for (const name of node.names) if (name.startsWith("#")) byId.set(name.slice(1), node);
    if (!attributes.endsWith("/")) open.push(node);
    if (open.length > MAX_DEPTH) return false;
  }
  return drawnOf(root, byId) <= MAX_DRAWN;
}

/**
 * The number of elements to be drawn. This isn't recursive, since references can be nested to any depth. Elements that
 * refer to themselves aren't drawn by browsers.
 */
function drawnOf(root: SvgNode, byId: ReadonlyMap<string, SvgNode>): number {
  const within = (node: SvgNode) => [...node.children, ...node.references.flatMap((id) => byId.get(id) ?? [])];
  const visits = [{ node: root, rest: within(root) }];
  root.drawn = 0;
  for (let visit = visits.at(-1); visit; visit = visits.at(-1)) {
    const next = visit.rest.pop();
    if (!next) {
      visit.node.drawn = Math.min(
        Number.MAX_SAFE_INTEGER,
        1 + within(visit.node).reduce((sum, one) => sum + (one.drawn ?? 0), 0),
      );
      visits.pop();
    } else if (next.drawn === undefined) {
      next.drawn = 0;
      visits.push({ node: next, rest: within(next) });
    }
  }
  return root.drawn;
}
