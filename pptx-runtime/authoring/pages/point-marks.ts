/** Chooses the bullets for the points of a new page, so that they look like the deck's own. */
import type { DeckPoints } from "../drawn/deck-points.ts";
import { TYPED_BULLET } from "../drawn/sent-texts.ts";
import type { ModelPage } from "../habits/model-page.ts";

export interface PointMark {
  readonly bullet?: "char" | "number";
  readonly bulletChar?: string;
}

/**
 * Returns nothing if the model's points have no bullets, or have some that a copy keeps. Numbers are only used if the
 * deck has no bullets.
 */
export function markLike({ body, isNumbered }: ModelPage, points: DeckPoints | undefined): PointMark {
  if (isNumbered) return points ? { bullet: "char", bulletChar: points.bulletChar } : { bullet: "number" };
  const lines = (body?.text ?? "").split("\n").filter((line) => line.trim());
  const typed = lines.flatMap((line) => TYPED_BULLET.exec(line)?.[0].trim() ?? []);
  return typed[0] && 2 * typed.length > lines.length ? { bullet: "char", bulletChar: typed[0] } : {};
}
