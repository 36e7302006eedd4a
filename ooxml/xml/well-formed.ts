const QUOTE = 0x22;
const APOSTROPHE = 0x27;
const SLASH = 0x2f;
const LESS = 0x3c;
const EQUALS = 0x3d;
const GREATER = 0x3e;
const QUESTION = 0x3f;
const BANG = 0x21;
const SPACE = 0x20;

/** Far less than `parseXml` allows. */
const MAX_DEPTH = 100;
/** Matches a reference to a character that may not exist. */
const LONG_REFERENCE = /&#(?:x[\da-f]{6}|\d{7})/i;

/**
 * Whether `parseXml` will certainly accept a text, determined in a fraction of its time and memory. False if a text has
 * anything unusual, such as a comment or deep nesting: then only parsing can tell.
 */
export function isSurelyWellFormed(xml: string): boolean {
  const opened: string[] = [];
  let at = xml.indexOf("<");
  if (xml.charCodeAt(at + 1) === QUESTION) at = xml.indexOf("<", xml.indexOf("?>", at));
  for (; at >= 0; at = xml.indexOf("<", at)) {
    const isClosing = xml.charCodeAt(at + 1) === SLASH;
    const nameStart = at + (isClosing ? 2 : 1);
    at = nameEnd(xml, nameStart);
    if (at === nameStart) return false;
    if (isClosing) {
      const name = opened.pop();
      if (name?.length !== at - nameStart || !xml.startsWith(name, nameStart) || xml.charCodeAt(at) !== GREATER)
        return false;
      continue;
    }
    const tagEnd = attributesEnd(xml, at);
    if (tagEnd < 0) return false;
    if (xml.charCodeAt(tagEnd) === GREATER && opened.push(xml.slice(nameStart, at)) > MAX_DEPTH) return false;
    at = tagEnd;
  }
  return opened.length === 0 && !LONG_REFERENCE.test(xml);
}

/** The position of the ">" or "/>" that ends a start tag. Negative if its attributes aren't well-formed. */
function attributesEnd(xml: string, from: number): number {
  for (let at = from; ; ) {
    while (xml.charCodeAt(at) <= SPACE) at++;
    const code = xml.charCodeAt(at);
    if (code === GREATER || (code === SLASH && xml.charCodeAt(at + 1) === GREATER)) return at;
    const equals = nameEnd(xml, at);
    const quote = xml.charCodeAt(equals + 1);
    if (equals === at || xml.charCodeAt(equals) !== EQUALS || (quote !== QUOTE && quote !== APOSTROPHE)) return -1;
    at = xml.indexOf(quote === QUOTE ? '"' : "'", equals + 2) + 1;
    if (at === 0) return -1;
  }
}

function nameEnd(xml: string, from: number): number {
  let at = from;
  for (let code = xml.charCodeAt(at); code > SPACE && code !== BANG && code !== QUESTION; code = xml.charCodeAt(++at)) {
    if (code === GREATER || code === SLASH || code === EQUALS || code === LESS || code === QUOTE) break;
  }
  return at;
}
