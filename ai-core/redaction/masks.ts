export type Mask = readonly [pattern: RegExp, replacement: string];

export function applyMasks(text: string, masks: readonly Mask[]): string {
  return masks.reduce((masked, [pattern, replacement]) => masked.replace(pattern, replacement), text);
}
