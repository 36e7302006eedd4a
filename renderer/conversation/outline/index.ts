/** The outline that an agent proposes before it makes a presentation: asked about in the thread, checked in the panel. */
export { OutlineCard } from "./outline-card.tsx";
export { OutlineQuestion } from "./outline-question.tsx";
export { useOutlineTab } from "./outline-tab.tsx";
export { answersSoFar } from "./submitting.ts";
