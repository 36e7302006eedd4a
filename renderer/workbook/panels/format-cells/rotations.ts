import { t } from "./texts.ts";

/** As files count: up to 90 degrees upwards, 91 to 180 downwards, and 255 for letters on top of each other. */
export const ROTATIONS = [
  { value: "0", label: t.horizontalText },
  { value: "45", label: t.up45 },
  { value: "90", label: t.up90 },
  { value: "135", label: t.down45 },
  { value: "180", label: t.down90 },
  { value: "255", label: t.stacked },
] as const;
