import { CLOUD_SETTINGS } from "./cloud.ts";
import { MCP_CONNECTOR_LIMITS as LIMITS } from "./limits.ts";

export const MCP_CONNECTOR_ERROR_MESSAGES = {
  // Requests
  authenticationRequired: "请先登录",
  requestValidationFailed: "请求参数校验失败",
  requestPayloadTooLarge: "请求内容过大",
  internalServerError: "服务器内部错误",
  invalidValue: "值无效",
  requiredValue: "此项为必填项",
  unrecognizedKey: (key: string) => `无法识别的字段：${key}`,
  jsonBodyTooLarge: "JSON 请求体不能超过 256 KiB",
  requestBodyNotAllowed: "此请求不接受请求体",
  queryParametersNotAllowed: "此请求不接受查询参数",
  requestBodyTooLarge: "请求体过大",
  useJsonOrMultipart: "请使用 application/json 或 multipart/form-data",
  useJson: "请使用 application/json",

  // Connectors, the built-in catalogue and credentials
  builtinConnectorNotFound: "内置连接器不存在",
  connectorNotFound: "连接器不存在",
  connectorIconNotFound: "连接器图标不存在",
  threadNotFound: "会话不存在",
  connectorNameConflict: "已存在同名连接器",
  connectorCannotBeModified: "此连接器不可修改",
  connectorNamesConflict: "连接器名称存在冲突",
  secretStorageUnavailable: "安全存储不可用，无法保存凭据",
  builtinCatalogChanged: "内置连接器目录已更新",
  reconcileCatalogBeforeReconnect: "请先同步内置连接器目录，再重新连接",
  connectorDoesNotSupportBuiltinCredentials: "此连接器不支持内置凭据",
  builtinCredentialUpdateStale: "凭据更新所依据的状态已过期",
  refreshConnectorBeforeCredentialUpdate: "请先刷新连接器，再更新凭据",
  builtinCredentialSchemaChanged: "内置连接器的凭据字段已变更",
  refreshCredentialFormBeforeReconnect: "请先刷新凭据表单，再重新连接",
  builtinRuntimeDefinitionInvalid: "内置连接器的运行定义无效",
  builtinConnectorAlreadyInstalled: "此内置连接器已安装",
  credentialFieldNotDefined: "此连接器未定义该凭据字段",
  credentialFieldRequired: (fieldId: string) => `凭据字段 ${fieldId} 为必填项`,
  credentialValueInvalid: "凭据值无效",
  connectorIdsMustBeUnique: "连接器 ID 不能重复",
  connectorToolNamesMustBeUnique: "工具名称不能重复",
  connectorToolsNotFound: (names: string) => `以下工具不存在或已被连接器更新移除：${names}`,
  connectorUnavailableForBinding: "连接器当前不可用，无法绑定",
  connectorChangedWhileBinding: "连接器在绑定过程中已变更，请重试",
  removeIconConflictsWithIcon: "removeIcon 不能与 icon 同时使用",
  connectorOperationInProgress: "连接器正在执行其他操作，请稍后重试",

  // Built-in and system connectors
  builtinConnectorCommandUntrusted: "内置连接器的启动命令不受信任",
  builtinConnectorCannotBeModified: "内置连接器不可修改",
  systemConnectorEnvOnly: "系统连接器仅支持修改环境变量（stdio）或请求头（HTTP），其他字段不可更改",

  // Probes
  connectorProbeStateChanged: "连接器状态在探测期间已变更，请重试",
  connectorProbesShuttingDown: "服务正在关闭，无法探测连接器",
  connectorProbeInProgress: "连接器正在探测中",
  connectorProbeStoppedDuringShutdown: "服务正在关闭，探测已停止",
  tooManyStdioProbes: "stdio 连接器探测请求过多，请稍后重试",
  probeCapacityUnavailable: "连接探测资源暂时不可用",

  // A remote server's address
  remoteUrlNotAllowed: "不允许访问此远程 MCP URL",
  remoteUrlInvalid: "远程 MCP URL 无效",
  remoteUrlCredentialsNotAllowed: "远程 MCP URL 不能包含用户名或密码",
  remoteUrlProtocolNotAllowed: "远程 MCP URL 必须使用 HTTP 或 HTTPS",
  remoteUrlBlockedHost: "远程 MCP URL 指向受限主机",
  remoteUrlResolutionFailed: "无法解析远程 MCP URL 的主机名",
  remoteUrlBlockedAddress: "远程 MCP URL 解析到了受限地址",
  remoteUrlTooManyRedirects: "远程 MCP URL 重定向次数过多",

  // Icons and forms
  iconFileTooLarge: "图标文件不能超过 1 MiB",
  unexpectedMultipartFileField: "表单中含有不支持的文件字段",
  duplicateIconPart: "icon 只能提供一次",
  metadataTooLarge: "metadata 不能超过 256 KiB",
  unexpectedMultipartField: "表单中含有不支持的字段",
  duplicateMetadataPart: "metadata 只能提供一次",
  metadataInvalidJson: "metadata 不是有效的 JSON",
  multipartPartsExceeded: "表单字段数量过多",
  multipartTooLarge: "multipart 请求不能超过 2 MiB",
  metadataRequired: "必须提供 metadata",
  iconRequired: "必须提供图标",
  iconFileTooLargeSummary: "图标文件过大",
  connectorIconInvalid: "连接器图标无效",
  iconDimensionsExceeded: "图标尺寸不能超过 1024 x 1024 像素",
  iconDecodeFailed: "无法解析图标文件",
  iconUnsupportedFormat: "图标必须为 PNG、JPEG 或 WebP 图片",

  // Configuration fields
  fieldKeysMustBeUnique: (field: string) => `${field} 中的键不能重复`,
  fieldItemsTooMany: (field: string) => `${field} 条目数量不能超过 ${LIMITS.configItemsMaxCount} 个`,
  fieldKeyTooLong: (field: string) => `${field} 的键不能超过 ${LIMITS.configKeyMaxLength} 个字符`,
  fieldValueTooLong: (field: string) => `${field} 的值不能超过 ${LIMITS.configValueMaxLength} 个字符`,
  urlTooLong: `服务器地址不能超过 ${LIMITS.urlMaxLength} 个字符`,
  commandTooLong: `命令不能超过 ${LIMITS.commandMaxLength} 个字符`,
  argTooLong: `单个参数不能超过 ${LIMITS.argMaxLength} 个字符`,
  argsTooMany: `参数数量不能超过 ${LIMITS.argsMaxCount} 个`,
  changedConfigValueRequired: "新增或修改配置项时必须提供 value",
  environmentKeyInvalid: "环境变量名称无效",
  environmentValueContainsNul: "环境变量值不能包含 NUL 字符",
  headerKeyInvalid: "请求头名称必须符合 RFC 9110 token 格式",
  headerValueContainsNewline: "请求头值不能包含 CR 或 LF 字符",

  // Name and description
  nameLengthInvalid: `名称长度必须为 1 到 ${LIMITS.nameMaxLength} 个 Unicode 码点`,
  nameContainsControlCharacter: "名称不能包含控制字符",
  nameReserved: "此名称为系统保留名称",
  descriptionTooLong: `描述不能超过 ${LIMITS.descriptionMaxLength} 个 Unicode 码点`,
  descriptionContainsControlCharacter: "描述不能包含控制字符",
  draftScopeIsNotThreadId: "__new__ 是本地草稿标识，不能作为 threadId",

  // Transports
  transportRequiresUrl: (transport: string) => `${transport} 传输方式必须提供 URL`,
  stdioDoesNotAcceptRemoteFields: "stdio 传输方式不接受 url 或 headers",
  stdioRequiresCommand: "stdio 传输方式必须提供 command",
  remoteTransportDoesNotAcceptStdioFields: (transport: string) => `${transport} 传输方式不接受 command、args 或 env`,

  // What validation finds
  invalidType: (expected: string, received: string) => `类型无效：应为 ${expected}，实际为 ${received}`,
  invalidLiteral: "值与要求的固定值不符",
  invalidEnumValue: "值不在可选范围内",
  invalidString: "文本格式无效",
  valueTooSmall: "值小于允许的下限",
  valueTooBig: "值超过允许的上限",
  invalidDate: "日期无效",
  notMultipleOf: "数值不是要求的倍数",
  notFinite: "数值必须为有限数",

  // How a connection ended
  mcpToolMetadataNotAllowed: "MCP 工具元数据不符合安全要求",
  connectionTimedOut: "连接超时",
  authenticationFailed: "身份认证失败",
  commandNotFound: "未找到连接器命令",
  mcpProtocolError: "MCP 协议错误",
  mcpConnectionFailed: "MCP 连接失败",
  mcpProbeNoReadonlyCandidate:
    "握手成功，但未找到可安全自动探活的只读工具；建议在对话中手动调用工具确认凭证，或在连接器配置里指定探活工具",
  connectionCleanupFailed: "连接清理失败",

  // Debugging a tool
  connectorNotConnected: "连接器未连接，请先连接后再调试工具",
  connectorToolNotFound: "工具不存在，可能已被上游更新移除，请重新连接后重试",
  connectorDebugInProgress: "工具正在调试中，请稍后重试",
  debugToolNameInvalid: "工具名称无效",

  // HTTP and paging
  expectedNoContent: (status: number) => `预期返回 HTTP 204，实际返回 HTTP ${status}`,
  httpRequestFailed: (status: number) => `请求失败（HTTP ${status}）`,
  paginationParametersMustAppearTogether: "page 和 pageSize 必须同时提供或同时省略",

  // Importing several
  bulkImportConfigRequired: "请输入 JSON 配置",
  bulkImportConfigParseError: "JSON 格式错误，请检查输入内容",
  bulkImportNoServers: "配置中没有可导入的连接器",
  bulkImportTooManyServers: (max: number) => `单次最多导入 ${max} 个连接器`,

  // IAM authentication
  iamAuthStdioPlaceholderRequired:
    "STDIO 连接器启用 IAM 鉴权时，环境变量值需至少使用一个必填占位符（{ACCESS_KEY} / {SECRET_KEY} / {SECURITY_TOKEN}，值须与占位符完全一致），运行时将替换为当前登录Norvane云账号的临时凭证；{PROJECT_ID} / {EXPIRES_AT} 为可选，不能单独使用",
  iamAuthRegionRequired: "使用 V11-HMAC-SHA256 签名或按 Region 解析项目 ID 时必须填写 Region ID",
  iamAuthDomainNotAllowed: `IAM 鉴权的目标地址必须是Norvane云域名（${CLOUD_SETTINGS.domainPattern}）`,
  iamAuthUrlInvalid: "IAM 鉴权的 URL 无效，无法解析其中的 {projectId} 占位符",
  iamAuthLoginRequired: "需要使用Norvane云账号登录后才能使用 IAM 鉴权连接器",
  iamAuthRuntimeInvalid: "IAM 鉴权连接器运行时配置无效",
} as const;

/** English texts that a connector's stored status may still hold. */
export const LEGACY_STATUS_MESSAGES: Readonly<Record<string, string>> = {
  "MCP tool metadata is not allowed": MCP_CONNECTOR_ERROR_MESSAGES.mcpToolMetadataNotAllowed,
  "Connection timed out": MCP_CONNECTOR_ERROR_MESSAGES.connectionTimedOut,
  "Authentication failed": MCP_CONNECTOR_ERROR_MESSAGES.authenticationFailed,
  "Command not found": MCP_CONNECTOR_ERROR_MESSAGES.commandNotFound,
  "MCP protocol error": MCP_CONNECTOR_ERROR_MESSAGES.mcpProtocolError,
  "Remote MCP URL is not allowed": MCP_CONNECTOR_ERROR_MESSAGES.remoteUrlNotAllowed,
  "MCP connection failed": MCP_CONNECTOR_ERROR_MESSAGES.mcpConnectionFailed,
  "Connection cleanup failed": MCP_CONNECTOR_ERROR_MESSAGES.connectionCleanupFailed,
  "Probe capacity unavailable": MCP_CONNECTOR_ERROR_MESSAGES.probeCapacityUnavailable,
};
