/**
 * Accepts the ports that views open: checks their requests, and passes them on to the broker. Responses are only sent
 * by the port.
 */
import type { BridgePort } from "@quorvel/desktop";
import {
  checkInternalCall,
  type EgressKind,
  isSlidesWireResponse,
  parsePptxInternalPortEnvelope,
} from "../../../../pptx-runtime/contract/index.ts";
import type { NativeSlidesWorkspace } from "../../../../pptx-runtime/workspace/index.ts";
import { errorMessage } from "../../../../shared/index.ts";
import type { ViewPictures } from "../pictures.ts";
import { contractStamp, type WebContentsEntry, type WebContentsRegistry } from "../registry.ts";
import type { RouterEvent } from "../router-event.ts";
import type { PptxResourceStreamBroker } from "./broker.ts";
import { type ResourceStreamOwner, refuse } from "./jobs.ts";

interface ResourcePortOptions {
  readonly workspace: NativeSlidesWorkspace;
  readonly registry: WebContentsRegistry;
  readonly pictures: ViewPictures;
  readonly broker: PptxResourceStreamBroker;
  /** Whether the view is an open editor or an audience. */
  isEditor(webContentsId: number): boolean;
  /** Makes the page send the text that is being typed. */
  flushForExport(webContentsId: number): Promise<unknown>;
}

type PortHandler = (event: RouterEvent, port: BridgePort, payload: unknown) => void;

export function createResourcePorts(options: ResourcePortOptions): { ingress: PortHandler; egress: PortHandler } {
  const serving =
    (serve: typeof openIngress): PortHandler =>
    (event, port, payload) =>
      void serve(options, readOpening(options, event, payload), port).catch((error) =>
        refuse(port, errorMessage(error)),
      );
  return { ingress: serving(openIngress), egress: serving(openEgress) };
}

/** The owner of a view's streams. Throws if the view isn't bound to a document. */
export function streamOwner(
  { workspace, registry }: Pick<ResourcePortOptions, "workspace" | "registry">,
  entry: WebContentsEntry,
): ResourceStreamOwner {
  const workspaceId = workspace.documentMetrics(registry.requireAccess(entry)).documentId;
  return { webContentsId: entry.webContentsId, viewToken: registry.requireView(entry), workspaceId };
}

type Opening = ReturnType<typeof readOpening>;

function readOpening({ registry }: ResourcePortOptions, event: RouterEvent, payload: unknown) {
  try {
    const entry = registry.validateSender(event);
    const envelope = parsePptxInternalPortEnvelope(payload, contractStamp(entry));
    const call = envelope && checkInternalCall("message-port", entry.role, envelope);
    return typeof call === "object" ? { entry, ...call } : undefined;
  } catch {
    return undefined;
  }
}

async function openIngress(options: ResourcePortOptions, opening: Opening, port: BridgePort): Promise<void> {
  if (opening?.method !== "openIngressPort") throw new Error("RESOURCE_STREAM_SENDER_REJECTED");
  const { kind, ...sizes } = opening.request;
  if (kind === "render-slides") throw new Error("RESOURCE_STREAM_MANIFEST_INVALID");
  let owner: ResourceStreamOwner;
  try {
    owner = streamOwner(options, opening.entry);
  } catch (cause) {
    throw new Error("RESOURCE_STREAM_BINDING_INVALID", { cause });
  }
  await options.broker.open(owner, { kind, ...sizes }, port);
}

async function openEgress(options: ResourcePortOptions, opening: Opening, port: BridgePort): Promise<void> {
  const kind = egressKind(opening);
  if (!opening || !kind) throw new Error("RESOURCE_EGRESS_SENDER_REJECTED");
  const { workspace, registry, pictures, broker } = options;
  const { webContentsId } = opening.entry;
  const accessToken = registry.requireAccess(opening.entry);
  const owner = streamOwner(options, opening.entry);
  if (!options.isEditor(webContentsId)) throw new Error("RESOURCE_EGRESS_BINDING_INVALID");
  if (kind === "render-slides") await options.flushForExport(webContentsId);

  const { revision, stateId, sizeEmu: size, ...snapshot } = workspace.querySnapshot(accessToken);
  const slides = pictures.byReference(webContentsId, snapshot.slides);
  if (!isSlidesWireResponse("getRenderSlides", slides)) throw new Error("RESOURCE_EGRESS_PAYLOAD_INVALID");
  const version = kind === "full-state" ? { revision, stateId } : undefined;
  const bytes = Buffer.from(JSON.stringify(version ? { ...version, slides, size } : slides));
  await broker.streamEgress(owner, kind, bytes, port, version);
}

function egressKind(opening: Opening): EgressKind | undefined {
  if (opening?.method === "fullSyncStream") return "full-state";
  return opening?.method === "openEgressPort" && opening.request.kind === "render-slides" ? "render-slides" : undefined;
}
