import { createHash } from "node:crypto";
import { MIB, sumOf } from "../../../shared/index.ts";
import { GuidedError } from "../../ops/index.ts";
import type { FileBytes } from "./local-files.ts";

const SESSION_ASSET_BUDGET_BYTES = 256 * MIB;

export interface Asset extends FileBytes {
  readonly documentId: string;
  readonly kind: "image" | "video" | "audio";
}

/**
 * Stores pictures and media that an agent has sent, so that ops can refer to them. Only those of a single document are
 * kept.
 */
export class SessionAssets {
  readonly #assets = new Map<string, Asset>();
  readonly #budgetBytes: number;

  constructor(budgetBytes = SESSION_ASSET_BUDGET_BYTES) {
    this.#budgetBytes = budgetBytes;
  }

  /** Stores an asset and returns its id. The same content in the same document always gets the same id. */
  register(asset: Asset, overBudgetMessage: string): string {
    const { documentId, ext, bytes, kind } = asset;
    for (const [id, held] of this.#assets) if (held.documentId !== documentId) this.#assets.delete(id);
    const digest = createHash("sha256").update(documentId).update(ext).update(bytes).digest("hex");
    const id = `${kind === "image" ? "asset" : "media"}:${digest}`;
    if (this.#assets.has(id)) return id;
    const total = sumOf([...this.#assets.values(), asset].map((held) => held.bytes.length));
    if (total > this.#budgetBytes) throw new GuidedError(overBudgetMessage);
    this.#assets.set(id, asset);
    return id;
  }

  get(id: string): Asset | undefined {
    return this.#assets.get(id);
  }
}
