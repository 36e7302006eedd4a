/** The letters that are shown for an agent without a picture. */

interface InitialsColours {
  readonly background: string;
  readonly border: string;
  readonly text: string;
}

const PALETTE = [
  ["#FFF4E6", "#FFE0B2", "#E65100"],
  ["#E3F2FD", "#BBDEFB", "#1565C0"],
  ["#F3E5F5", "#E1BEE7", "#7B1FA2"],
  ["#E8F5E9", "#C8E6C9", "#2E7D32"],
  ["#FFF3E0", "#FFE0B2", "#E65100"],
  ["#E0F7FA", "#B2EBF2", "#00838F"],
  ["#FCE4EC", "#F8BBD0", "#C2185B"],
  ["#F1F8E9", "#DCEDC8", "#558B2F"],
] as const;

export function pickInitialsColours(name: string): InitialsColours {
  const [background, border, text] = PALETTE[name.charCodeAt(0) % PALETTE.length] ?? PALETTE[0];
  return { background, border, text };
}

/** Returns the first character of a Chinese name, and the first letters of two words of a Latin one. */
export function initialsOf(name: string): string {
  const words = name
    .trim()
    .match(/^[a-z]\w*(?:\s+[a-z])?/i)?.[0]
    .split(/\s+/);
  const [first = ""] = name.trim();
  return words ? words.map(([letter = ""]) => letter.toUpperCase()).join("") : first;
}
