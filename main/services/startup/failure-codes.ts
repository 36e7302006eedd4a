/** The reasons for a failed start, with advice for the person. */
import { DESKTOP_FAILURES } from "../../base/index.ts";

const REINSTALL = "重新安装或导出诊断。";
const RETRY = "重试或导出诊断。";
const READ_LOG = "查看日志或重试。";
const CLOSE_OTHER = "关闭占用程序后重试。";

const FAILURES = {
  ...DESKTOP_FAILURES,
  DATA_DISK_FULL: ["保存 Lumaro 数据的磁盘已满。", "清理磁盘空间后重试。"],
  DATA_FOLDER_REFUSED: [
    "Lumaro 不能写入保存数据的文件夹，它可能属于另一个用户，或被安全软件保护。",
    "请公司的管理员允许你写入详细信息中的文件夹，然后重试。",
  ],
  API_RUNTIME_LEASE_STALE: ["上一次运行的本地服务尚未释放占用。", "等待上一次本地服务完全退出后重试。"],
  POWERSHELL_POLICY_BLOCKED: ["系统的 PowerShell 策略阻止了启动脚本。", "调整系统 PowerShell 执行策略后重试。"],
  RUNTIME_DEPENDENCY_LOAD_FAILED: ["本地服务所需的运行库加载失败。", REINSTALL],
  NODE_MODULE_OR_BUILD_MISSING: ["本地服务缺少模块或构建产物。", REINSTALL],
  RUNTIME_PAYLOAD_MISSING: ["安装目录缺少运行所需的文件。", REINSTALL],
  FRONTEND_RUNTIME_MISSING: ["缺少界面文件。", REINSTALL],
  PORT_IN_USE: ["本地服务的端口已被其他程序占用。", "关闭占用端口的程序后重试。"],
  REDIS_START_FAILED: ["数据存储服务未能启动或没有响应。", RETRY],
  API_PORT_TIMEOUT: ["API 服务没有按时开始监听端口。", RETRY],
  FRONTEND_PORT_TIMEOUT: ["界面服务没有按时开始监听端口。", RETRY],
  LOCAL_SERVICES_EXITED: ["本地服务在界面就绪前退出了。", READ_LOG],
  LOCAL_SERVICES_START_FAILED: ["本地服务启动失败。", READ_LOG],
  LOCAL_SERVICES_TIMEOUT: ["等待本地服务就绪超时。", RETRY],
  STARTUP_SCRIPT_MISSING: ["缺少启动脚本。", REINSTALL],
  NATIVE_SERVICE_HOST_MISSING: ["缺少本地服务宿主程序。", REINSTALL],
  NATIVE_SERVICE_HOST_SPAWN_FAILED: ["本地服务宿主程序无法运行。", READ_LOG],
  NATIVE_SERVICE_HOST_EXITED_EARLY: ["本地服务宿主在就绪前退出了。", READ_LOG],
  NATIVE_SERVICE_HOST_SUSPECTED_EXTERNAL_KILL: [
    "本地服务宿主疑似被安全软件或管理软件终止。",
    "检查安全软件拦截记录并将 Lumaro 加入白名单，或导出诊断。",
  ],
  NATIVE_SERVICE_STATE_INVALID: ["找到的服务状态不属于本次启动。", CLOSE_OTHER],
  NATIVE_SERVICE_HOST_RECOVERY_BLOCKED: ["上一次运行的本地服务仍未安全退出。", CLOSE_OTHER],
  LEGACY_RUNTIME_RECOVERY_BLOCKED: ["旧版本遗留的本地服务无法清理。", CLOSE_OTHER],
  NATIVE_LOG_PREPARE_FAILED: ["本地服务无法创建日志文件。", RETRY],
  INSTALL_INCOMPLETE: ["安装不完整。", REINSTALL],
  REDIS_PROCESS_EXITED: ["数据存储进程意外退出。", READ_LOG],
  REDIS_PORT_UNAVAILABLE: ["数据存储服务的端口不可用。", CLOSE_OTHER],
  REDIS_AUTH_FAILED: ["数据存储服务认证失败。", REINSTALL],
  REDIS_LIFECYCLE_CONFLICT: ["数据存储服务正在执行另一项操作。", "等待本地服务完成当前操作后重试。"],
  REDIS_LISTENER_TIMEOUT: ["数据存储服务没有按时开始监听。", RETRY],
  REDIS_PING_TIMEOUT: ["数据存储服务没有按时响应。", RETRY],
  REDIS_NOT_READY: ["数据存储服务未能就绪。", RETRY],
  API_START_FAILED: ["API 进程启动失败。", READ_LOG],
  API_NOT_READY: ["API 服务未能就绪。", RETRY],
  FRONTEND_NOT_READY: ["界面服务未能就绪。", RETRY],
  SECURITY_SOFTWARE_BLOCKED: ["安全软件隔离或拦截了安装目录中的文件。", "恢复被安全软件隔离的文件或重新安装。"],
  STARTUP_TIMEOUT: ["启动超时。", RETRY],
  STARTUP_UNKNOWN: ["暂时无法确定原因。", "导出诊断。"],
} as const satisfies Record<string, readonly [cause: string, action: string]>;

export type StartupFailureCode = keyof typeof FAILURES;

const hasEntry = (code: string): code is StartupFailureCode => Object.hasOwn(FAILURES, code);

/** The codes that a host writes into its diagnostics. If a text contains several, the first in this list is used. */
export const PACKAGED_STARTUP_CODES: readonly StartupFailureCode[] = [
  "INSTALL_INCOMPLETE",
  "REDIS_PROCESS_EXITED",
  "REDIS_PORT_UNAVAILABLE",
  "REDIS_AUTH_FAILED",
  "REDIS_LIFECYCLE_CONFLICT",
  "REDIS_LISTENER_TIMEOUT",
  "REDIS_PING_TIMEOUT",
  "REDIS_NOT_READY",
  "API_START_FAILED",
  "API_NOT_READY",
  "FRONTEND_NOT_READY",
  "SECURITY_SOFTWARE_BLOCKED",
  "STARTUP_TIMEOUT",
];

/** The codes of the desktop's own failures, which are the codes of their errors. */
export const DESKTOP_FAILURE_CODES = Object.keys(DESKTOP_FAILURES).filter(hasEntry);

export const HOST_CODE_ALIASES: ReadonlyMap<string, StartupFailureCode> = new Map([
  ["LOCAL_SERVICE_START_FAILED", "LOCAL_SERVICES_START_FAILED"],
  ["PORT_UNAVAILABLE", "PORT_IN_USE"],
  ["FRONTEND_ENTRY_MISSING", "FRONTEND_RUNTIME_MISSING"],
  ["SERVICE_PROCESS_EXITED", "LOCAL_SERVICES_EXITED"],
  ["NODE_RUNTIME_MISSING", "RUNTIME_PAYLOAD_MISSING"],
  ["REDIS_CONFIGURATION_INVALID", "REDIS_START_FAILED"],
] as const);

const entryOf = (code: string) => FAILURES[hasEntry(code) ? code : "STARTUP_UNKNOWN"];

/** Whether a host's code is known, and can be shown. */
export function isStartupFailureCode(code: string): boolean {
  return hasEntry(code) || code.startsWith("NATIVE_SERVICE_HOST_");
}

export function describeStartupFailure(code: string): string {
  return entryOf(code)[0];
}

export function describeStartupAction(code: string): string {
  return entryOf(code)[1];
}
