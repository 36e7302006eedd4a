/** Finds the failure code in a diagnostic text, by fragments that the hosts, the scripts and the backend print. */
import { DESKTOP_FAILURE_CODES, PACKAGED_STARTUP_CODES, type StartupFailureCode } from "./failure-codes.ts";

type Test = (text: string) => boolean;

const any =
  (...fragments: string[]): Test =>
  (text) =>
    fragments.some((fragment) => text.includes(fragment));

const onOneLine =
  (...tests: Test[]): Test =>
  (text) =>
    text.split(/[\r\n]/).some((line) => tests.every((test) => test(line)));

type Rule = readonly [code: StartupFailureCode, ...alternatives: Test[]];

/** A rule that matches a text with the code itself or one of the fragments. */
const named = (code: StartupFailureCode, ...fragments: string[]): Rule => [code, any(code.toLowerCase(), ...fragments)];

/** The rules, from the most specific to the most general. */
const RULES: readonly Rule[] = [
  named("DATA_DISK_FULL"),
  named("DATA_FOLDER_REFUSED"),
  ...DESKTOP_FAILURE_CODES.map((code) => named(code)),
  ...PACKAGED_STARTUP_CODES.map((code) => named(code)),
  named("LEGACY_RUNTIME_RECOVERY_BLOCKED"),
  named("NATIVE_LOG_PREPARE_FAILED"),
  [
    "API_RUNTIME_LEASE_STALE",
    any("redis namespace already has a live api instance", "api runtime lease from a previous run was not released"),
  ],
  [
    "POWERSHELL_POLICY_BLOCKED",
    any("constrainedlanguage", "running scripts is disabled", "禁止运行脚本", "受限语言", "execution policy"),
  ],
  ["RUNTIME_DEPENDENCY_LOAD_FAILED", any("dll load failed", "vcruntime", "msvcp", "greenlet")],
  [
    "NODE_MODULE_OR_BUILD_MISSING",
    any("err_module_not_found", "cannot find package", "cannot find module", "api build artifact not found"),
  ],
  [
    "REDIS_START_FAILED",
    any("redis start failed", "redis ping failed", "redis readiness wait timed out", "redis readiness probe failed"),
    any("wrongpass", "noauth"),
    onOneLine(
      any("redis"),
      any("bind: permission denied", "already has a listener", "did not respond", "did not become ready"),
    ),
  ],
  [
    "RUNTIME_PAYLOAD_MISSING",
    any("node.js not found", "path status [bundled node]: missing", "path status [api entry]: missing"),
    any("path status [green-package web standalone server]: missing", "缺少 packages/green-package/web/server.cjs"),
    any("缺少 tools/node/node.exe", "缺少 tools/node/bin/node"),
    any("缺少 packages/api/dist-bundle/cli.js", "缺少 packages/api/dist/cli.js"),
    onOneLine(any("path status [green-package web dist"), any(": missing")),
  ],
  ["FRONTEND_RUNTIME_MISSING", any("web dist not found", "web build not found", "vite not found")],
  ["PORT_IN_USE", any("eaddrinuse"), (text) => text.includes("port") && text.includes("in use")],
  [
    "API_PORT_TIMEOUT",
    any("api server did not start on port", "api did not listen on port"),
    any("api process stopped while waiting for port", "api failed to become ready"),
  ],
  [
    "FRONTEND_PORT_TIMEOUT",
    any("frontend did not start on port", "frontend failed to become ready"),
    any("frontend process stopped while waiting for port", "timed out waiting for the frontend"),
  ],
  ["LOCAL_SERVICES_EXITED", any("local services exited before the ui became ready")],
  ["LOCAL_SERVICES_TIMEOUT", any("timed out waiting for local services")],
  [
    "STARTUP_TIMEOUT",
    any("service urls not available within", "frontendurl not available within", "apiurl not available within"),
  ],
  [
    "STARTUP_SCRIPT_MISSING",
    any("missing startup script", "path status [startup script]: missing", "缺少 scripts/start-windows.ps1"),
  ],
  named("NATIVE_SERVICE_HOST_MISSING", "missing native service host"),
  named("NATIVE_SERVICE_HOST_SPAWN_FAILED", "failed to spawn native service host"),
  named("NATIVE_SERVICE_HOST_SUSPECTED_EXTERNAL_KILL"),
  named("NATIVE_SERVICE_HOST_EXITED_EARLY", "native service host exited before"),
  named("NATIVE_SERVICE_STATE_INVALID", "native runtime state does not belong"),
  named(
    "NATIVE_SERVICE_HOST_RECOVERY_BLOCKED",
    "existing native service host",
    "refusing to start a second host",
    "did not stop safely",
  ),
  ["LOCAL_SERVICES_START_FAILED", any("failed to start local services")],
  named("LOCAL_SERVICES_TIMEOUT"),
];

export function classifyStartupFailure(diagnosticText: string): StartupFailureCode {
  const text = diagnosticText.toLowerCase();
  return RULES.find(([, ...tests]) => tests.some((test) => test(text)))?.[0] ?? "STARTUP_UNKNOWN";
}
