/** Finds a slide's top-level elements by their model id. Undefined if there is none, or it is of another type. */
import type { SlideModel } from "./records/deck.ts";
import type {
  ChartElement,
  GroupElement,
  PictureElement,
  ShapeElement,
  SlideElement,
  TableElement,
} from "./records/elements.ts";

/** A text box, a shape or a connector. */
export function isShapeElement(element: SlideElement | undefined): element is ShapeElement {
  return element?.type === "text" || element?.type === "shape";
}

/** Tells whether an element has shape properties of its own, and so an outline and effects. */
export function isShapeOrPicture(element: SlideElement | undefined): element is ShapeElement | PictureElement {
  return isShapeElement(element) || element?.type === "picture";
}

export function elementById(slide: SlideModel, id: string): SlideElement | undefined {
  return slide.elements.find((element) => element.id === id);
}

export function shapeById(slide: SlideModel, id: string): ShapeElement | undefined {
  const element = elementById(slide, id);
  return isShapeElement(element) ? element : undefined;
}

export function pictureById(slide: SlideModel, id: string): PictureElement | undefined {
  const element = elementById(slide, id);
  return element?.type === "picture" ? element : undefined;
}

export function groupById(slide: SlideModel, id: string): GroupElement | undefined {
  const element = elementById(slide, id);
  return element?.type === "group" ? element : undefined;
}

export function tableById(slide: SlideModel, id: string): TableElement | undefined {
  const element = elementById(slide, id);
  return element?.type === "table" ? element : undefined;
}

export function chartById(slide: SlideModel, id: string): ChartElement | undefined {
  const element = elementById(slide, id);
  return element?.type === "chart" ? element : undefined;
}
