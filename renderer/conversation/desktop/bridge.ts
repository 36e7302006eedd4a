import type {
  BridgeRequest,
  DesktopAccess,
  DesktopData,
  DesktopEvent,
  DesktopEventType,
  DesktopGlobals,
  DesktopMethod,
  DesktopPayload,
} from "../../../shared/desktop/index.ts";
import { CodedError } from "../../../shared/index.ts";

function getDesktopBridge(): DesktopAccess | undefined {
  return (globalThis as DesktopGlobals).quorvelDesktop;
}

export function isDesktopApp(): boolean {
  return getDesktopBridge() !== undefined;
}

export function invokeDesktopChannel<Method extends DesktopMethod>(
  channel: Method,
  ...payload: undefined extends DesktopPayload<Method> ? [DesktopPayload<Method>?] : [DesktopPayload<Method>]
): Promise<DesktopData<Method>>;
export async function invokeDesktopChannel(channel: DesktopMethod, payload?: unknown): Promise<unknown> {
  const bridge = getDesktopBridge();
  if (!bridge) throw new Error("desktop bridge unavailable");
  // The signature ensures that method and payload match, which is lost in the union here.
  const result = await bridge.invoke({ channel, payload } as BridgeRequest);
  if (!result.ok) throw new CodedError(result.code, result.message || `${channel} failed: ${result.code}`);
  return result.data;
}

export function subscribeDesktopMessages<Type extends DesktopEventType>(
  type: Type,
  handler: (event: DesktopEvent<Type>) => void,
): () => void {
  return getDesktopBridge()?.subscribe(type, handler) ?? (() => {});
}

/** The path of a dropped or picked file, if the desktop knows it. */
export async function resolveLocalFilePath(file: File): Promise<string | undefined> {
  const path = await getDesktopBridge()
    ?.localPathOfFile(file)
    .catch(() => "");
  return path?.trim() ? path : undefined;
}
