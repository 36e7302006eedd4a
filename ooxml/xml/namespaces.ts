/** The namespaces that new parts declare, in the transitional form of ECMA-376. */
export const DRAWING_NS = "http://schemas.openxmlformats.org/drawingml/2006/main";
export const CHART_NS = "http://schemas.openxmlformats.org/drawingml/2006/chart";
export const PRESENTATION_NS = "http://schemas.openxmlformats.org/presentationml/2006/main";
export const SPREADSHEET_NS = "http://schemas.openxmlformats.org/spreadsheetml/2006/main";
/** Bound to the prefix `r`, and the stem of the standard relationship types. */
export const RELATIONSHIP_NS = "http://schemas.openxmlformats.org/officeDocument/2006/relationships";
/** The default namespace of relationships parts. */
export const PACKAGE_RELATIONSHIPS_NS = "http://schemas.openxmlformats.org/package/2006/relationships";

/** What the root of a slide, layout or master declares. */
export const SLIDE_NAMESPACES = `xmlns:a="${DRAWING_NS}" xmlns:r="${RELATIONSHIP_NS}" xmlns:p="${PRESENTATION_NS}"`;

/** Bound to the prefix `p14`: the 2010 extensions of PresentationML. */
export const PRESENTATION_2010_NS = "http://schemas.microsoft.com/office/powerpoint/2010/main";
