/** Writes the workbook's part, with all that belongs to none of its sheets. */
import { escapeXmlText, xmlTag } from "../../../ooxml/portable.ts";
import type { Connection, DefinedName, Workbook } from "../model/workbook.ts";
import { mainPart, off, on, storedText } from "./markup.ts";

const CONNECTION_TYPES = ["odbc", "dao", "file", "web", "oledb", "text", "ado", "dsp"];
const COMMAND_TYPES = ["cube", "sql", "table", "default", "list"];
const numberOf = (names: readonly string[], name: string | undefined) => names.indexOf(name ?? "") + 1 || undefined;

function definedNamesXml(workbook: Workbook): string {
  const names: DefinedName[] = [
    ...workbook.namedRanges,
    ...workbook.sheets.flatMap(({ name, printArea }) => {
      if (!printArea) return [];
      const ref = printArea.includes("!") ? printArea : `'${name.replaceAll("'", "''")}'!${printArea}`;
      return { name: "_xlnm.Print_Area", ref, scope: name };
    }),
  ];
  const entries = names.map(({ name, ref, scope, comment, hidden }) => {
    const sheet = scope === undefined ? -1 : workbook.sheets.findIndex((one) => one.name === scope);
    const localSheetId = sheet < 0 ? undefined : sheet;
    const attributes = { name, localSheetId, comment: comment || undefined, hidden: on(hidden) };
    return xmlTag("definedName", attributes, escapeXmlText(storedText(ref)));
  });
  return entries.length > 0 ? xmlTag("definedNames", {}, entries.join("")) : "";
}

function calcPrXml({ calcSettings = {} }: Workbook): string {
  const { calcMode, iterate, iterateCount, iterateDelta } = calcSettings;
  return xmlTag("calcPr", {
    calcId: 191_028,
    calcMode: calcMode === "auto" ? undefined : calcMode,
    fullCalcOnLoad: on(calcSettings.fullCalcOnLoad),
    iterate: on(iterate),
    ...(iterate && { iterateCount, iterateDelta }),
    fullPrecision: off(calcSettings.fullPrecision),
    calcOnSave: off(calcSettings.calcOnSave),
    concurrentCalc: off(calcSettings.concurrentCalc),
  });
}

function connectionXml(connection: Connection): string {
  if (connection._rawXml) return connection._rawXml;
  const { id, name, type, description, refreshOnLoad, background, saveData, keepAlive, interval } = connection;
  const { connectionString, command, commandType } = connection;
  const attributes = {
    id,
    name,
    type: numberOf(CONNECTION_TYPES, type),
    refreshedVersion: 6,
    description: description || undefined,
    refreshOnLoad: on(refreshOnLoad),
    background: on(background),
    saveData: on(saveData),
    keepAlive: on(keepAlive),
    interval: interval || undefined,
  };
  const source = { connection: connectionString, command, commandType: numberOf(COMMAND_TYPES, commandType) };
  return xmlTag("connection", attributes, connectionString || command ? xmlTag("dbPr", source) : "");
}

export function connectionsXml({ connections }: Workbook): string | undefined {
  return connections.length > 0 ? mainPart("connections", connections.map(connectionXml).join("")) : undefined;
}

/** `ids` are the relationships to the sheets, in their order. */
export function workbookXml(workbook: Workbook, ids: readonly string[]): string {
  const { date1904, codeName, sheets, structureLock, _activeTabIndex: activeTab } = workbook;
  const tabs = sheets.map(({ name, options }, at) =>
    xmlTag("sheet", { name: storedText(name), sheetId: at + 1, state: options.state, "r:id": ids[at] }),
  );
  const properties = xmlTag("workbookPr", { date1904: on(date1904), codeName });
  const lock = structureLock
    ? xmlTag("workbookProtection", { workbookPassword: structureLock.passwordHash, lockStructure: 1 })
    : "";
  const views = xmlTag("bookViews", {}, xmlTag("workbookView", { activeTab: activeTab || undefined }));
  return mainPart(
    "workbook",
    properties + lock + views + xmlTag("sheets", {}, tabs.join("")) + definedNamesXml(workbook) + calcPrXml(workbook),
  );
}
