/** Passages that the descriptions of several ops have in common. */
export const CANVAS_PX = "px, the same canvas coordinates that read_slide reports";
export const BULLET = 'bullet?:"none"|"number"|"char"';
export const SPACING_ADVICE = "spacing is lineSpacingPct (100 = single) and spaceBeforePt/spaceAfterPt in pt";
export const EXAMPLE_BOX = { x: 30, y: 40, cx: 300, cy: 60 };
