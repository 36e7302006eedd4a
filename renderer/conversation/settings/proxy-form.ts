/** Checks and saves the proxy settings. */
import {
  isPort,
  PROXY_HOST,
  type ProxyConfig,
  type ProxySettings,
  proxyTarget,
} from "../../../shared/conversation/index.ts";
import { BackendError, callBackend } from "../backend-access/index.ts";
import { t } from "./texts.ts";

export interface ProxyForm extends ProxySettings {
  readonly password: string;
}

interface StoredPassword {
  readonly canReuseStoredPassword: boolean;
  readonly proxyTargetChanged: boolean;
}

export interface FormProblem {
  readonly field: keyof ProxyForm;
  readonly text: string;
}

/** The first problem of the form, if there is one. */
export function validateProxyForm(form: ProxyForm, stored: StoredPassword): FormProblem | undefined {
  const { mode, hostname, port, authEnabled, username, password } = form;
  const problem = (field: keyof ProxyForm, say: () => string) => ({ field, text: say() });
  if (mode === "none") return undefined;
  if (mode === "custom") {
    if (!hostname.trim()) return problem("hostname", t.hostnameMissing);
    if (!port.trim()) return problem("port", t.portMissing);
    if (!PROXY_HOST.test(hostname.trim())) return problem("hostname", t.hostnameWrong);
    if (!isPort(port.trim())) return problem("port", t.portWrong);
  }
  if (!authEnabled) return undefined;
  if (!username.trim()) return problem("username", t.usernameMissing);
  if (password) return undefined;
  if (stored.proxyTargetChanged) return problem("password", t.proxyChanged);
  return stored.canReuseStoredPassword ? undefined : problem("password", t.passwordMissing);
}

export function storedPasswordFor(form: ProxyForm, saved: ProxyConfig): StoredPassword {
  const trimmed = { ...form, hostname: form.hostname.trim(), port: form.port.trim() };
  return {
    canReuseStoredPassword: saved.hasPassword,
    // Without a stored password there is nothing that a new address could invalidate.
    proxyTargetChanged: saved.hasPassword && proxyTarget(trimmed) !== proxyTarget(saved),
  };
}

/** Returns the stored configuration, or a message for the person if that has failed. */
export async function saveProxyConfig({ password, ...settings }: ProxyForm): Promise<ProxyConfig | string> {
  const sendsPassword = settings.authEnabled && password !== "";
  try {
    return await callBackend("saveProxyConfig", { body: { ...settings, ...(sendsPassword && { password }) } });
  } catch (error) {
    if (!(error instanceof BackendError) || error.status === 0) return t.proxyNotSaved();
    return error.refusal?.error || t.saveFailed();
  }
}
