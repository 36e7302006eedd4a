export const NOTES_HEIGHT = { key: "quorvel-slides-notes-height", initial: 72, min: 44, max: 400 };
