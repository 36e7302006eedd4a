/** Checks whether the parts of a package are well-formed, and whether all references have a target. */

import {
  CONTENT_TYPES_PATH,
  extensionOf,
  parseXml,
  relsPathFor,
  resolveTarget,
  type XmlElement,
} from "../../ooxml/index.ts";
import { errorMessage } from "../../shared/index.ts";
import { PackageArchive } from "../file/index.ts";

const RELATIONSHIP_ATTRIBUTE = /^r:(id|embed|link|pict|dm|lo|qs|cs)$/;

/** The data of an XML part that are needed for the check. */
interface PartSurvey {
  /** Errors for which programs refuse a part: tags that don't match, undeclared prefixes and repeated attributes. */
  readonly faults: string[];
  readonly references: [attribute: string, id: string][];
}

/** All problems of a presentation file, with a line for each. */
export async function packageProblems(file: Uint8Array): Promise<string[]> {
  const archive = await PackageArchive.open(file);
  const surveys = [...archive.entries.keys()]
    .filter((path) => ["xml", "rels"].includes(extensionOf(path)))
    .map((path) => ({ path, ...surveyPart(archive.readText(path) ?? "") }));
  const malformed = surveys.flatMap(({ path, faults }) => faults.map((fault) => `${path}: ${fault}`));
  if (malformed.length > 0) return malformed;
  const dangling = surveys.flatMap(({ path, references }) =>
    references
      .filter(([, id]) => !archive.readRels(path).has(id))
      .map(([attribute, id]) => `${path}: ${attribute}="${id}" names no relationship`),
  );
  return [
    ...nameProblems(archive),
    ...contentTypeProblems(archive),
    ...relationshipProblems(archive),
    ...dangling,
    ...unreachableParts(archive),
  ];
}

/** The problems of `edited` that `original` doesn't have, since real decks often have some. */
export async function newPackageProblems(original: Uint8Array, edited: Uint8Array): Promise<string[]> {
  const problems = await packageProblems(edited);
  const known = new Set(problems.length > 0 ? await packageProblems(original) : []);
  return problems.filter((problem) => !known.has(problem));
}

function surveyPart(xml: string): PartSurvey {
  const survey: PartSurvey = { faults: [], references: [] };
  try {
    surveyElement(parseXml(xml, { trimAttributes: true }), ["xml", "xmlns"], survey);
  } catch (error) {
    survey.faults.push(errorMessage(error));
  }
  return survey;
}

/**
 * Checks an element. This runs for all elements of all saved decks in tests, so it is a recursion, which is faster than
 * a generator.
 */
function surveyElement(element: XmlElement, inherited: readonly string[], survey: PartSurvey): void {
  const names: string[] = [];
  let prefixes = inherited;
  for (const [name, value] of element.attrs()) {
    if (names.includes(name)) survey.faults.push(`<${element.name}> repeats an attribute`);
    if (name.startsWith("xmlns:")) prefixes = [...prefixes, name.slice("xmlns:".length)];
    if (value && RELATIONSHIP_ATTRIBUTE.test(name)) survey.references.push([name, value]);
    names.push(name);
  }
  names.push(element.name);
  for (const name of names) {
    const colon = name.indexOf(":");
    if (colon >= 0 && !prefixes.includes(name.slice(0, colon)))
      survey.faults.push(`the prefix of ${name} is not declared`);
  }
  for (const child of element.children) surveyElement(child, prefixes, survey);
}

function nameProblems(archive: PackageArchive): string[] {
  const names = Array.from(archive.entries.keys(), (path) => path.toLowerCase());
  return repeated(names).map((name) => `two parts are named ${name}, but for letter case`);
}

function* contentTypeProblems(archive: PackageArchive): Generator<string> {
  const types = archive.readXml(CONTENT_TYPES_PATH)?.child("Types");
  const defaults = types?.all("Default").map((entry) => entry.attr("Extension")?.toLowerCase()) ?? [];
  const overrides = types?.all("Override").map((entry) => entry.attr("PartName")?.slice(1) ?? "") ?? [];
  for (const name of [...repeated(defaults), ...repeated(overrides.map((path) => path.toLowerCase()))])
    yield `two content types for ${name}`;
  for (const path of overrides) {
    if (!archive.has(path)) yield `content type for the missing part ${path}`;
  }
  for (const path of archive.entries.keys()) {
    // The default type of "xml" is too general, so each part of a presentation needs its own entry.
    const byDefault = defaults.includes(extensionOf(path)) && !/^ppt\/.*\.xml$/.test(path);
    if (!byDefault && !overrides.includes(path) && path !== CONTENT_TYPES_PATH) yield `${path} has no content type`;
  }
}

function* relationshipProblems(archive: PackageArchive): Generator<string> {
  for (const path of ["", ...archive.entries.keys()]) {
    const ids = archive
      .readXml(relsPathFor(path))
      ?.child("Relationships")
      ?.children.map((rel) => rel.attr("Id"));
    for (const id of repeated(ids ?? [])) yield `${path}: two relationships are named ${id}`;
    for (const target of internalTargets(archive, path)) {
      if (!archive.has(target)) yield `${path}: relationship to the missing part ${target}`;
    }
  }
}

function unreachableParts(archive: PackageArchive): string[] {
  const reached = new Set(["", CONTENT_TYPES_PATH]);
  for (const path of reached) {
    if (!path.endsWith(".rels")) reached.add(relsPathFor(path));
    for (const target of internalTargets(archive, path)) reached.add(target);
  }
  return [...archive.entries.keys()].filter((path) => !reached.has(path)).map((path) => `nothing refers to ${path}`);
}

function internalTargets(archive: PackageArchive, path: string): string[] {
  const internal = [...archive.readRels(path).values()].filter((rel) => rel.targetMode !== "External");
  return internal.map((rel) => resolveTarget(path, rel.target));
}

function repeated<T>(values: readonly T[]): T[] {
  return values.filter((value, i) => values.indexOf(value) !== i);
}
