export type Mask = readonly [pattern: RegExp, replacement: string];

const NAME_CHAR = String.raw`[^\\/:*?"'<>|\r\n]`;
/**
 * Matches the folders of a path. Spaces belong to a name if another "\" follows, and in the two folders of macOS for
 * application data and iCloud.
 */
export const SPACED_FOLDERS = String.raw`(?:[A-Za-z]:\\(?:${NAME_CHAR}*\\)*|/Users/[^\s"'<>/]+/Library/(?:Application Support|Mobile Documents)/)`;

export function applyMasks(text: string, masks: readonly Mask[]): string {
  return masks.reduce((masked, [pattern, replacement]) => masked.replace(pattern, replacement), text);
}
