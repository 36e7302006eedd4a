/** The marker before the JSON of a surface. */
export const PAYLOAD_START = "<a2ui-json>";
const PAYLOAD_END = "</a2ui-json>";

export interface Payload {
  /** The start, including the marker. */
  readonly start: number;
  readonly end: number;
  /** Undefined while the JSON is still arriving. */
  readonly json?: string;
}

/** The end of the object or list at `start`. Undefined if it is incomplete. */
function endOfJson(text: string, start: number): number | undefined {
  let depth = 0;
  let quoted = false;
  for (let at = start; at < text.length; at++) {
    const char = text.charAt(at);
    if (quoted && char === "\\") at++;
    else if (char === '"') quoted = !quoted;
    else if (!quoted && "{[".includes(char)) depth++;
    else if (!quoted && "}]".includes(char) && --depth === 0) return at + 1;
  }
  return undefined;
}

function readPayload(text: string, start: number): Payload | undefined {
  const body = start + PAYLOAD_START.length;
  const first = text.slice(body).trimStart().charAt(0);
  if (first !== "{" && first !== "[") return undefined;
  const closing = text.indexOf(PAYLOAD_END, body);
  const next = text.indexOf(PAYLOAD_START, body);
  if (closing >= 0 && (next < 0 || closing < next)) {
    return { start, end: closing + PAYLOAD_END.length, json: text.slice(body, closing) };
  }
  const end = endOfJson(text, body);
  if (end === undefined) return { start, end: text.length };
  const onlyHalfAMarkerFollows = PAYLOAD_END.startsWith(text.slice(end).trimStart());
  return { start, end: onlyHalfAMarkerFollows ? text.length : end, json: text.slice(body, end) };
}

/** Markers within code are ignored. */
export function findPayloads(text: string): Payload[] {
  if (!text.includes(PAYLOAD_START)) return [];
  const payloads: Payload[] = [];
  const scan = new RegExp(`\`\`\`[^]*?\`\`\`|~~~[^]*?~~~|\`[^\`\n]*\`|${PAYLOAD_START}`, "g");
  for (let match = scan.exec(text); match; match = scan.exec(text)) {
    const payload = match[0] === PAYLOAD_START && readPayload(text, match.index);
    if (!payload) continue;
    payloads.push(payload);
    scan.lastIndex = payload.end;
  }
  return payloads;
}

export function replaceMarkedJsonPayloads(text: string, replacement: string): string {
  return findPayloads(text).reduceRight(
    (rest, { start, end }) => rest.slice(0, start) + replacement + rest.slice(end),
    text,
  );
}

/** The texts in a payload that can't be rendered. */
export function extractA2UIFallbackText(json: string): string | undefined {
  const texts = [...json.matchAll(/"text"\s*:\s*(?:\{\s*"literalString"\s*:\s*)?"([^"]+)"/g)].map((match) => match[1]);
  if (texts.length > 0) return texts.join("\n");
  const values = [...json.matchAll(/"([^"]*)"(\s*:)?/g)].filter((match) => !match[2]).map((match) => match[1] ?? "");
  return values.find((value) => value.length >= 11 && !/^[{[]/.test(value));
}
