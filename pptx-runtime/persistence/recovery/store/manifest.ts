import type { SaveGrant } from "../../../../machine/index.ts";
import { compact, isRecord } from "../../../../shared/index.ts";
import { corruptStore } from "../../errors.ts";
import { isWholeNumber } from "../journal/records.ts";

export const MANIFEST_VERSIONS = { schemaVersion: 3, minimumReaderVersion: 3, writerVersion: 3 } as const;

export type RecoveryBinding =
  { readonly kind: "bound"; readonly canonicalPathKey: string } | { readonly kind: "untitled" };

/** The file to which the recovery data belong, and their state. Updates keep fields that aren't listed here. */
export interface RecoveryManifest {
  schemaVersion: 3;
  minimumReaderVersion: 3;
  writerVersion: 3;
  recoveryId: string;
  /** The number of updates. */
  generation: number;
  binding: RecoveryBinding;
  /**
   * The grant under which the file was opened. Without it, recovered changes to a protected file couldn't be saved
   * anywhere.
   */
  saveGrant?: SaveGrant;
  createdAt: string;
  updatedAt: string;
  /** Whether the document was closed without unsaved changes. */
  clean?: boolean;
  /** The data of a running Save As. */
  pendingRekey?: { oldKey?: string; newKey: string; saveId: string };
  /** The checkpoint. Only in manifests that were migrated from the legacy root. */
  checkpoint?: { hash: string };
}

export type NewGeneration = Pick<RecoveryManifest, "binding"> & { readonly saveGrant?: SaveGrant | undefined };

export function newManifest(recoveryId: string, generation: NewGeneration): RecoveryManifest {
  const now = new Date().toISOString();
  return { ...MANIFEST_VERSIONS, recoveryId, generation: 1, ...compact(generation), createdAt: now, updatedAt: now };
}

export function formatManifest(manifest: object): string {
  return `${JSON.stringify(manifest, null, 2)}\n`;
}

export function hasCurrentVersions(manifest: Record<string, unknown>): boolean {
  return Object.entries(MANIFEST_VERSIONS).every(([member, version]) => manifest[member] === version);
}

/** Checks the fields that manifests of the legacy and of the current layout share. */
export function describesGeneration(manifest: Record<string, unknown>, recoveryId: string): boolean {
  return manifest.recoveryId === recoveryId && isWholeNumber(manifest.generation) && manifest.generation >= 1;
}

export function validateManifest(value: unknown, recoveryId: string): RecoveryManifest {
  if (!isManifest(value, recoveryId)) throw corruptStore("Invalid recovery manifest fields");
  return value;
}

function isManifest(value: unknown, recoveryId: string): value is RecoveryManifest {
  if (!isRecord(value) || value.binding === undefined || value.binding === null) return false;
  return hasCurrentVersions(value) && describesGeneration(value, recoveryId);
}
