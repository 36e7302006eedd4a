/**
 * The outline that an agent proposes before it makes a presentation. The question about it is in the thread, and the
 * outline itself in the panel.
 */
export { OutlineCard } from "./outline-card.tsx";
export { OutlineQuestion } from "./outline-question.tsx";
export { useOutlineTab } from "./outline-tab.tsx";
export { answersSoFar } from "./submitting.ts";
