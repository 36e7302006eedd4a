/** The gallery of preset shapes. */
export { drawTextBox, PRESET_SECTIONS, SHAPE_GRID, shapeGallery } from "./galleries.tsx";
