/** The paths of a presentation's parts. */

export const PRESENTATION_PATH = "ppt/presentation.xml";

export const MASTER_PART_RE = /^ppt\/slideMasters\/slideMaster\d+\.xml$/;
export const LAYOUT_PART_RE = /^ppt\/slideLayouts\/slideLayout\d+\.xml$/;
export const THEME_PART_RE = /^ppt\/theme\/theme\d+\.xml$/;
/** Matches the themes of charts that came from another deck with their own colours. */
export const THEME_OVERRIDE_RE = /^ppt\/theme\/themeOverride\d+\.xml$/;
/** Matches chart parts, but not the style, colour and extended-chart parts of the same folder. */
export const CHART_PART_RE = /^ppt\/charts\/chart\d+\.xml$/;
