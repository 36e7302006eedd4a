/** Narrows an unchecked value to the member of a list that it equals. */
export function isOneOf<const Choice>(value: unknown, choices: readonly Choice[]): value is Choice {
  return choices.some((choice) => choice === value);
}
