import { clamp } from "../../../../shared/index.ts";
import { MATH_SIGN_REACH, mathBar } from "../math-bar.ts";
import { type PathPresets, pen } from "./preset.ts";

/** The least that the bar and the dots of the division sign shrink to, as a fraction of the height. */
const MIN_THICKNESS = 0.01;

export const MATH_PATHS: PathPresets = {
  mathEqual(frame) {
    const { h, vc, pin } = frame;
    const barShare = pin("adj1", 23520, MATH_SIGN_REACH);
    const bar = h * barShare;
    const halfGap = (h * pin("adj2", 11760, 1 - 2 * barShare)) / 2;
    const upper = mathBar(frame, vc - halfGap - bar, vc - halfGap);
    const lower = mathBar(frame, vc + halfGap, vc + halfGap + bar);
    return {
      path: pen()
        .polygon(...upper)
        .polygon(...lower),
    };
  },
  mathDivide(frame) {
    const { w, h, hc, vc, frac, pin } = frame;
    const barShare = clamp(frac("adj1", 23520), MIN_THICKNESS, MATH_SIGN_REACH);
    const room = 2 * MATH_SIGN_REACH - barShare;
    const dotShare = clamp(frac("adj3", 11760), MIN_THICKNESS, Math.min(room / 4, (MATH_SIGN_REACH * w) / h));
    const [halfBar, r] = [vc * barShare, h * dotShare];
    const dy = halfBar + h * pin("adj2", 5880, room - 4 * dotShare) + r;
    const bar = pen().polygon(...mathBar(frame, vc - halfBar, vc + halfBar));
    return { path: bar.ellipse(hc, vc - dy, r, r).ellipse(hc, vc + dy, r, r) };
  },
};
