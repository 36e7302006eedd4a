/**
 * The envelopes of internal messages and events. Each has the version of the contract and the view to which it belongs.
 */
import { z } from "zod";
import type { WorkspaceEvent } from "../../workspace/index.ts";
import { type BindingIdentity, documentBindingSchema, index, ordinal, parserOf } from "./binding.ts";

export interface ContractStamp {
  readonly contractHash: string;
  readonly internalContractHash: string;
  readonly viewEpoch: string;
}

const stamp = { contractHash: z.string(), internalContractHash: z.string(), viewEpoch: z.string() };
const method = z.string().min(1).max(128);
const requestId = z.string().regex(/^request:[\w-]{16,240}$/);
const request = z.unknown();

const invokeEnvelope = z.strictObject({ ...stamp, requestId, method, request });
const replyEnvelope = z.strictObject({ ...stamp, requestId, value: z.unknown().optional() });
const sendEnvelope = z.strictObject({ ...stamp, clientSequence: ordinal, method, request });
const portEnvelope = z.strictObject({ ...stamp, method, request });
const eventEnvelope = z.strictObject({ ...stamp, eventSequence: ordinal, method, event: z.unknown() });

const runtimeBootstrap = z.object({
  ...stamp,
  ...documentBindingSchema.shape,
  role: z.enum(["editor", "audience"]),
  aiSettingsRevision: index,
  capabilities: z.strictObject({
    aiPanelReady: z.literal(true),
    desktopBridgeReady: z.literal(true),
    projectBridgeReady: z.literal(true),
  }),
});

export type PptxInternalInvokeEnvelope = z.infer<typeof invokeEnvelope>;
export type PptxInternalReplyEnvelope = z.infer<typeof replyEnvelope>;
export type PptxInternalSendEnvelope = z.infer<typeof sendEnvelope>;
export type PptxInternalPortEnvelope = z.infer<typeof portEnvelope>;
export type SlidesInternalEventEnvelope = z.infer<typeof eventEnvelope>;
export type SlidesRuntimeBootstrap = z.infer<typeof runtimeBootstrap>;

function stampedParserOf<Envelope extends ContractStamp>(schema: z.ZodType<Envelope>) {
  const parse = parserOf(schema);
  return (payload: unknown, expected: ContractStamp): Envelope | undefined => {
    const envelope = parse(payload);
    const matches =
      envelope?.contractHash === expected.contractHash &&
      envelope.internalContractHash === expected.internalContractHash &&
      envelope.viewEpoch === expected.viewEpoch;
    return matches ? envelope : undefined;
  };
}

export const parsePptxInternalInvokeEnvelope = stampedParserOf(invokeEnvelope);
export const parsePptxInternalReplyEnvelope = stampedParserOf(replyEnvelope);
export const parsePptxInternalSendEnvelope = stampedParserOf(sendEnvelope);
export const parsePptxInternalPortEnvelope = stampedParserOf(portEnvelope);
export const parseSlidesInternalEventEnvelope = stampedParserOf(eventEnvelope);
export const parseSlidesRuntimeBootstrap = stampedParserOf(runtimeBootstrap);

export interface SlidesEventEnvelope {
  readonly contractHash: string;
  readonly viewEpoch: string;
  readonly bindingGeneration: number;
  readonly event: WorkspaceEvent;
}

export interface SlidesPublicApiEventEnvelope extends BindingIdentity {
  readonly contractHash: string;
  readonly viewEpoch: string;
  /** The event's number, counted from 1 within one binding. */
  readonly eventSequence: number;
  readonly name: string;
  readonly args: readonly unknown[];
}
