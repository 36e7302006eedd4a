/** A messaging platform, as the backend describes it. Of records in an unknown form, the readable parts are used. */
import { isOneOf, isRecord } from "../../../shared/index.ts";
import { isWebAddress } from "../../rich-content/index.ts";

export const WECOM_SCAN = "wecom-scan";
const WECOM_PHASES = ["disconnected", "connecting", "connected", "failed"] as const;
export type WecomPhase = (typeof WECOM_PHASES)[number];
export type WecomMode = "qr" | "manual";

export interface ChannelField {
  /** The name under which the backend stores the value. */
  readonly envName: string;
  readonly label: string;
  readonly sensitive: boolean;
  readonly currentValue: string | null;
}

interface ChannelStep {
  readonly text: string;
  /** The page on which this step is done. */
  readonly url?: string;
}

export interface WecomConnection {
  readonly mode: WecomMode | undefined;
  readonly phase: WecomPhase;
  readonly botId?: string;
}

export interface ChannelPlatform {
  readonly id: string;
  readonly name: string;
  readonly nameEn: string;
  readonly configured: boolean;
  readonly fields: readonly ChannelField[];
  readonly docsUrl: string;
  readonly steps: readonly ChannelStep[];
  readonly wecom?: { readonly connection: WecomConnection };
}

type Raw = Readonly<Record<string, unknown>>;

const trimmed = (value: unknown) => (typeof value === "string" ? value.trim() : "");
const listOf = (value: unknown): readonly unknown[] => (Array.isArray(value) ? value : []);
/** Only web addresses may be opened from here. */
const addressIn = (value: unknown) => (isWebAddress(trimmed(value)) ? trimmed(value) : "");

function readField(raw: unknown): ChannelField[] {
  const envName = isRecord(raw) ? trimmed(raw.envName) : "";
  if (!isRecord(raw) || !envName) return [];
  const { label, sensitive, currentValue } = raw;
  return [
    {
      envName,
      label: trimmed(label) || envName,
      sensitive: sensitive === true,
      currentValue: typeof currentValue === "string" ? currentValue : null,
    },
  ];
}

function readStep(raw: unknown): ChannelStep[] {
  const text = trimmed(isRecord(raw) ? raw.text : raw);
  const url = isRecord(raw) ? addressIn(raw.url) : "";
  return text ? [{ text, ...(url && { url }) }] : [];
}

export function readWecomConnection(raw: Raw): WecomConnection {
  const { mode, phase, botId } = isRecord(raw.wecom) ? raw.wecom : {};
  if (phase === "disconnected") return { mode: undefined, phase };
  if ((mode === "qr" || mode === "manual") && isOneOf(phase, WECOM_PHASES))
    return { mode, phase, ...(mode === "manual" && typeof botId === "string" && { botId }) };
  // Older backends tell only whether somebody has scanned the code.
  return raw.configured === true ? { mode: "qr", phase: "connected" } : { mode: undefined, phase: "disconnected" };
}

/** Reads a platform's record. Returns undefined if it isn't a record. `position` counts from 0. */
export function normalizeChannelPlatform(raw: unknown, position: number): ChannelPlatform | undefined {
  if (!isRecord(raw)) return undefined;
  const id = trimmed(raw.id) || `platform-${position}`;
  const name = trimmed(raw.name) || id;
  return {
    id,
    name,
    nameEn: trimmed(raw.nameEn) || name,
    configured: raw.configured === true,
    fields: listOf(raw.fields).flatMap(readField),
    docsUrl: addressIn(raw.docsUrl),
    steps: listOf(raw.steps).flatMap(readStep),
    ...(id === WECOM_SCAN && { wecom: { connection: readWecomConnection(raw) } }),
  };
}
