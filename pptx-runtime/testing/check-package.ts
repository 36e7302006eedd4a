/** Whether a package hangs together: well-formed parts, and nothing in it that points nowhere. */
import { errorMessage } from "../../shared/index.ts";
import {
  CONTENT_TYPES_PATH,
  extensionOf,
  PackageArchive,
  parseXml,
  relsPathFor,
  resolveTarget,
  type XmlElement,
} from "../pptx-engine/index.ts";

const RELATIONSHIP_ATTRIBUTE = /^r:(id|embed|link|pict|dm|lo|qs|cs)$/;

/** Everything amiss in a presentation file, a line each. */
export async function packageProblems(file: Uint8Array): Promise<string[]> {
  const archive = await PackageArchive.open(file);
  const malformed = malformedParts(archive);
  if (malformed.length > 0) return malformed;
  return [...contentTypeProblems(archive), ...relationshipProblems(archive), ...unreachableParts(archive)];
}

/** The problems of `edited` that `original` did not have; real decks come with some of their own. */
export async function newPackageProblems(original: Uint8Array, edited: Uint8Array): Promise<string[]> {
  const known = new Set(await packageProblems(original));
  return (await packageProblems(edited)).filter((problem) => !known.has(problem));
}

function partsOf(archive: PackageArchive, ...extensions: string[]): string[] {
  return [...archive.entries.keys()].filter((path) => extensions.includes(extensionOf(path)));
}

function* descendants(element: XmlElement | undefined): Generator<XmlElement> {
  for (const child of element?.children ?? []) {
    yield child;
    yield* descendants(child);
  }
}

function malformedParts(archive: PackageArchive): string[] {
  return partsOf(archive, "xml", "rels").flatMap((path) => {
    try {
      return [...namingProblems(archive.readXml(path) ?? parseXml(""), new Set(["xml", "xmlns"]))].map(
        (problem) => `${path}: ${problem}`,
      );
    } catch (error) {
      return [`${path}: ${errorMessage(error)}`];
    }
  });
}

/** What strict readers refuse although the tags nest: undeclared prefixes and repeated attributes. */
function* namingProblems(element: XmlElement, inherited: ReadonlySet<string>): Generator<string> {
  const names = element.attrs().map(([name]) => name);
  const declared = names.filter((name) => name.startsWith("xmlns:")).map((name) => name.slice("xmlns:".length));
  const prefixes = declared.length > 0 ? new Set([...inherited, ...declared]) : inherited;
  if (new Set(names).size < names.length) yield `<${element.name}> repeats an attribute`;
  for (const name of [element.name, ...names]) {
    if (name.includes(":") && !prefixes.has(name.slice(0, name.indexOf(":"))))
      yield `the prefix of ${name} is not declared`;
  }
  for (const child of element.children) yield* namingProblems(child, prefixes);
}

function* contentTypeProblems(archive: PackageArchive): Generator<string> {
  const types = archive.readXml(CONTENT_TYPES_PATH)?.child("Types");
  const defaults = types?.all("Default").map((entry) => entry.attr("Extension")?.toLowerCase()) ?? [];
  const overrides = types?.all("Override").map((entry) => entry.attr("PartName")?.slice(1) ?? "") ?? [];
  for (const name of [...repeated(defaults), ...repeated(overrides)]) yield `two content types for ${name}`;
  for (const path of overrides) {
    if (!archive.has(path)) yield `content type for the missing part ${path}`;
  }
  for (const path of archive.entries.keys()) {
    // The default type of "xml" says nothing, so a presentation's own parts each need an override.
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
  for (const path of partsOf(archive, "xml")) {
    const rels = archive.readRels(path);
    for (const element of descendants(archive.readXml(path))) {
      for (const [name, id] of element.attrs()) {
        if (id && RELATIONSHIP_ATTRIBUTE.test(name) && !rels.has(id))
          yield `${path}: ${name}="${id}" names no relationship`;
      }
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
