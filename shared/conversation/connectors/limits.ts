/** Names and descriptions are counted in code points, other texts in characters. */
export const MCP_CONNECTOR_LIMITS = {
  nameMaxLength: 64,
  descriptionMaxLength: 500,
  urlMaxLength: 2048,
  commandMaxLength: 512,
  argMaxLength: 2048,
  argsMaxCount: 64,
  configItemsMaxCount: 32,
  configKeyMaxLength: 128,
  configValueMaxLength: 8192,
  timeoutMsMin: 1000,
  timeoutMsMax: 1_800_000,
  bulkImportMaxServers: 10,
  jsonConfigMaxChars: 262_144,
} as const;
