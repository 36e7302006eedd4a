/** Decides for which names there is room. The picked member's name comes first, and then the others in their order. */
export function fittingNames(room: number, widths: readonly number[], picked: number): boolean[] {
  const order = [picked, ...widths.keys()].filter((at, place, all) => at >= 0 && all.indexOf(at) === place);
  const fits = widths.map(() => false);
  let left = room;
  for (const at of order) {
    left -= widths[at] ?? 0;
    if (left < 0) break;
    fits[at] = true;
  }
  return fits;
}
