export type Mask = readonly [pattern: RegExp, replacement: string];

const NAME_CHAR = String.raw`[^\\/:*?"'<>|\r\n]`;
/**
 * The folders of a path, where spaces in their names can be told from those between words: before a further "\", and in
 * the two folders of macOS that hold what programs and iCloud keep.
 */
export const SPACED_FOLDERS = String.raw`(?:[A-Za-z]:\\(?:${NAME_CHAR}*\\)*|/Users/[^\s"'<>/]+/Library/(?:Application Support|Mobile Documents)/)`;

export function applyMasks(text: string, masks: readonly Mask[]): string {
  return masks.reduce((masked, [pattern, replacement]) => masked.replace(pattern, replacement), text);
}
