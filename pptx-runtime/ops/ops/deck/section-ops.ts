/** The ops on the deck's sections. */
import { z } from "zod";
import { compact, isRecord } from "../../../../shared/index.ts";
import {
  addSection,
  getSections,
  moveSection,
  type NewSection,
  type OpenedPptx,
  removeSection,
  renameSection,
  type SectionInfo,
  setSections,
} from "../../../file/index.ts";
import { isNonEmptyText, readChoice, readField, readText } from "../../fields.ts";
import { needs, refusal } from "../../guided-error.ts";
import { defineOp, type OpRecord, type RegisteredOp } from "../../op.ts";

const SHAPE = "{id?, name, slideIndices}";
const SECTION_ID = /^[\w{}.-]+$/;
const GUID = /^\{[0-9A-F]{8}(-[0-9A-F]{4}){3}-[0-9A-F]{12}\}$/;
const SECTION_MOVES = ["up", "down"] as const;

const setSectionsOp = defineOp({
  scope: "deck",
  validate(op, { opened }) {
    if (!Array.isArray(op.sections)) throw needs(op, '"sections"');
    const presentIds = new Set(getSections(opened).map(({ id }) => id));
    return op.sections.map((sent, position) => {
      const refuse = (why: string) => refusal(op, `section ${position} ${why}`);
      const section = readSection(sent, opened.deck.slides.length, refuse);
      // An id that the deck has already is accepted in any form.
      if (section.id === undefined || GUID.test(section.id) || presentIds.has(section.id)) return section;
      throw refuse(
        '"id" must be an upper-case GUID in braces, like {3F2504E0-4F89-41D3-9A0C-0305E82C3301} — or omit "id" and one is minted',
      );
    });
  },
  apply(sections, { opened }) {
    setSections(opened, sections);
    return { after: true };
  },
});

function readSection(section: unknown, slideCount: number, refuse: (why: string) => Error): NewSection {
  if (!isRecord(section)) throw refuse(`must be an object ${SHAPE}`);
  if ("slideIndexes" in section)
    throw refuse('has "slideIndexes" — the field is "slideIndices" (array of 0-based page indices)');
  const { id, name, slideIndices } = section;
  if (!isNonEmptyText(name)) throw refuse(`needs "name" (a non-empty string) — the shape is ${SHAPE}`);
  if (id !== undefined && (typeof id !== "string" || !SECTION_ID.test(id)))
    throw refuse(
      '"id" may only contain letters, digits, and _ - { } (it is written into presentation.xml unescaped, ' +
        'so anything else is an XML-injection vector) — or omit "id" and one is minted',
    );
  if (!isIntegerList(slideIndices))
    throw refuse(`needs "slideIndices" (an array of 0-based page indices) — the shape is ${SHAPE}`);
  const stray = slideIndices.findIndex((index) => index < 0 || index >= slideCount);
  if (stray < 0) return compact({ id, name, slideIndices });
  throw refuse(
    `("${name}") slideIndices[${stray}] = ${slideIndices[stray]} is out of range (the deck has ${slideCount} ` +
      `slide(s), valid indices 0-${slideCount - 1}) — out-of-range indices are silently dropped by the engine`,
  );
}

function isIntegerList(value: unknown): value is number[] {
  return Array.isArray(value) && value.every(Number.isInteger);
}

/** Defines an op that changes a section and returns the new list of sections. */
function sectionOp<Fields>(
  read: (op: OpRecord) => Fields,
  change: (opened: OpenedPptx, fields: Fields) => SectionInfo[] | null,
): RegisteredOp {
  return defineOp({
    scope: "deck",
    validate: read,
    apply(fields, { opened }, op) {
      const sections = change(opened, fields);
      if (!sections) throw refusal(op, "the section change was rejected");
      return { after: sections };
    },
  });
}

export const SECTION_OPS = {
  setSections: setSectionsOp,
  addSection: sectionOp(
    (op) => ({ at: readField(op, "atSlideIndex", z.int()), name: readField(op, "name", z.string()) }),
    (opened, { at, name }) => addSection(opened, at, name),
  ),
  renameSection: sectionOp(
    (op) => ({ id: readText(op, "id"), name: readField(op, "name", z.string()) }),
    (opened, { id, name }) => renameSection(opened, id, name),
  ),
  removeSection: sectionOp((op) => readText(op, "id"), removeSection),
  moveSection: sectionOp(
    (op) => ({ id: readText(op, "id"), dir: readChoice(op, "dir", SECTION_MOVES) }),
    (opened, { id, dir }) => moveSection(opened, id, dir),
  ),
};
