import type { CSSProperties } from "react";

/** A number that depends only on the text. It needn't be secure. */
function hashOf(text: string): number {
  return [...text].reduce((hash, character) => (hash * 31 + (character.codePointAt(0) ?? 0)) >>> 0, 0);
}

const mixed = (token: string, share: number, color: string) => `color-mix(in srgb, var(${token}) ${share}%, ${color})`;

/** The colours for a person's picture. They are always the same for a name, and as soft as those of the theme. */
export function avatarColors(name: string): CSSProperties {
  const color = `hsl(${hashOf(name.trim().toLowerCase() || "empty") % 360} 66% 52%)`;
  return {
    background: `linear-gradient(145deg, ${mixed("--ui-surface", 86, color)}, ${mixed("--ui-accent-soft", 70, color)})`,
    boxShadow: `inset 0 0 0 1px ${mixed("--ui-line", 60, color)}`,
    color: mixed("--ui-text", 70, color),
  };
}
