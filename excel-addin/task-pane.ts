/**
 * Changes a workbook so that it opens the add-in's task pane. Text is only inserted, so all other content of the parts
 * is unchanged, including the settings and panes of other add-ins.
 */
import { posix } from "node:path";
import {
  CONTENT_TYPES_PATH,
  getAttr,
  PACKAGE_RELATIONSHIPS_NS,
  RELATIONSHIP_NS,
  relsPathFor,
  xmlTag,
} from "../ooxml/index.ts";
import type { ManifestIdentity } from "./manifest.ts";
import { readPart, type WorkbookPackage, writePart } from "./workbook-package.ts";

const TASK_PANES = "xl/webextensions/taskpanes.xml";
const TASK_PANES_RELS = relsPathFor(TASK_PANES);
const PACKAGE_RELS = relsPathFor("");
const WEB_EXTENSION = /^xl\/webextensions\/webextension(\d+)\.xml$/i;

const TASK_PANES_TYPE = "application/vnd.ms-office.webextensiontaskpanes+xml";
const WEB_EXTENSION_TYPE = "application/vnd.ms-office.webextension+xml";
const TASK_PANES_REL = "http://schemas.microsoft.com/office/2011/relationships/webextensiontaskpanes";
const WEB_EXTENSION_REL = "http://schemas.microsoft.com/office/2011/relationships/webextension";
const TASK_PANES_NS = "http://schemas.microsoft.com/office/webextensions/taskpanes/2010/11";
const WEB_EXTENSION_NS = "http://schemas.microsoft.com/office/webextensions/webextension/2010/11";

const DECLARATION = '<?xml version="1.0" encoding="utf-8"?>';

/** Returns whether any part changed. */
export function applyPaneVisibility(workbook: WorkbookPackage, addin: ManifestIdentity): boolean {
  const own = findOwnWebExtension(workbook, addin.id);
  const relationshipId = own && findRelIdToOurExtension(workbook, own);
  const panes = readPart(workbook, TASK_PANES);
  const shown = panes !== undefined && relationshipId ? flipVisibilityOn(panes, relationshipId) : undefined;
  if (shown === undefined) addWebExtensionParts(workbook, addin, own);
  else if (shown !== panes) writePart(workbook, TASK_PANES, shown);
  return shown === undefined || shown !== panes;
}

/** The part in which Excel keeps the add-in's settings for this workbook. */
export function findOwnWebExtension(workbook: WorkbookPackage, id: string): string | undefined {
  const isOwn = (text = "") => text.includes(`id="{${id}}"`) || text.includes(`id="${id}"`);
  const names = [...workbook.keys()].filter((path) => WEB_EXTENSION.test(path)).sort();
  return names.find((path) => isOwn(readPart(workbook, path)));
}

function findRelIdToOurExtension(workbook: WorkbookPackage, extension: string): string | undefined {
  const fileName = posix.basename(extension).toLowerCase();
  const links = readPart(workbook, TASK_PANES_RELS)?.match(/<Relationship\s[^>]*>/g) ?? [];
  const own = links.find(
    (link) =>
      getAttr(link, "Type") === WEB_EXTENSION_REL &&
      posix.basename(getAttr(link, "Target") ?? "").toLowerCase() === fileName,
  );
  return own && getAttr(own, "Id");
}

/** Makes the pane visible. Returns the same text if it already is, and undefined if the text has no such pane. */
export function flipVisibilityOn(taskPanesText: string, relationshipId: string): string | undefined {
  const panes = taskPanesText.match(/<wetp:taskpane[\s>][\s\S]*?<\/wetp:taskpane>/g) ?? [];
  const pane = panes.find((text) => text.includes(`r:id="${relationshipId}"`));
  if (pane === undefined) return undefined;
  if (pane.includes('visibility="1"')) return taskPanesText;
  const [hidden, visible] = pane.includes("visibility=")
    ? ['visibility="0"', 'visibility="1"']
    : ["<wetp:taskpane", '<wetp:taskpane visibility="1"'];
  return pane.includes(hidden) ? taskPanesText.replace(pane, () => pane.replace(hidden, visible)) : undefined;
}

/** If the workbook already has this part, its settings are kept. */
function addWebExtensionParts(workbook: WorkbookPackage, addin: ManifestIdentity, existingPartName?: string) {
  const extension = existingPartName ?? nextWebExtensionPartName(workbook);

  const types = partOf(workbook, CONTENT_TYPES_PATH);
  const declared = [
    { PartName: `/${TASK_PANES}`, ContentType: TASK_PANES_TYPE },
    { PartName: `/${extension}`, ContentType: WEB_EXTENSION_TYPE },
  ].filter(({ PartName }) => !types.includes(`${PartName}"`));
  const declarations = declared.map((type) => xmlTag("Override", type)).join("");
  writePart(workbook, CONTENT_TYPES_PATH, appendBefore(types, "</Types>", declarations));

  const packageRels = partOf(workbook, PACKAGE_RELS);
  if (!packageRels.includes(TASK_PANES_REL)) {
    const link = xmlTag("Relationship", { Type: TASK_PANES_REL, Target: `/${TASK_PANES}`, Id: "RlumaroRoot" });
    writePart(workbook, PACKAGE_RELS, appendBefore(packageRels, "</Relationships>", link));
  }

  const paneRels = readPart(workbook, TASK_PANES_RELS) ?? `${DECLARATION}${relationshipsRoot()}`;
  const id = nextRelId(paneRels);
  const reference = xmlTag("wetp:webextensionref", { "xmlns:r": RELATIONSHIP_NS, "r:id": id });
  const pane = xmlTag("wetp:taskpane", { dockstate: "right", visibility: "1", width: 350, row: 1 }, reference);
  const panes = readPart(workbook, TASK_PANES) ?? `${DECLARATION}${taskPanesRoot()}`;
  writePart(workbook, TASK_PANES, appendBefore(panes, "</wetp:taskpanes>", pane));
  const link = xmlTag("Relationship", { Type: WEB_EXTENSION_REL, Target: posix.basename(extension), Id: id });
  writePart(workbook, TASK_PANES_RELS, appendBefore(paneRels, "</Relationships>", link));

  if (!existingPartName) writePart(workbook, extension, webExtensionXml(addin));
}

function partOf(workbook: WorkbookPackage, path: string): string {
  const text = readPart(workbook, path);
  if (text === undefined) throw new Error(`workbook is missing ${path}`);
  return text;
}

function nextWebExtensionPartName(workbook: WorkbookPackage): string {
  const numbers = Array.from(workbook.keys(), (path) => Number(WEB_EXTENSION.exec(path)?.[1] ?? 0));
  return `xl/webextensions/webextension${Math.max(0, ...numbers) + 1}.xml`;
}

function nextRelId(relsText: string): string {
  const numbers = Array.from(relsText.matchAll(/\sId="[^"]*?(\d+)"/g), ([, digits]) => Number(digits));
  return `rId${Math.max(0, ...numbers) + 1}`;
}

function appendBefore(text: string, closingTag: string, added: string): string {
  const at = text.indexOf(closingTag);
  if (at < 0) throw new Error(`OPC part is missing expected closing tag ${closingTag}`);
  return text.slice(0, at) + added + text.slice(at);
}

function relationshipsRoot(): string {
  return `<Relationships xmlns="${PACKAGE_RELATIONSHIPS_NS}"></Relationships>`;
}

function taskPanesRoot(): string {
  return `<wetp:taskpanes xmlns:r="${RELATIONSHIP_NS}" xmlns:wetp="${TASK_PANES_NS}"></wetp:taskpanes>`;
}

function webExtensionXml({ id, version }: ManifestIdentity): string {
  const content = [
    xmlTag("we:reference", { id, version, store: "developer", storeType: "Registry" }),
    "<we:alternateReferences/>",
    "<we:properties></we:properties>",
    "<we:bindings/>",
    xmlTag("we:snapshot", { "xmlns:r": RELATIONSHIP_NS }),
  ];
  const root = { "xmlns:r": RELATIONSHIP_NS, "xmlns:we": WEB_EXTENSION_NS, id: `{${id}}` };
  return DECLARATION + xmlTag("we:webextension", root, content.join(""));
}
