import type { Face } from "harfbuzzjs";
import { clamp, getOrCreate, orElse } from "../../../shared/index.ts";
import { FaceInstance } from "./face-instance.ts";
import { type FontEngine, fontEngine } from "./font-engine.ts";
import { type FaceFacts, readFaceFacts } from "./sfnt/face-facts.ts";
import { type PairKerning, readKernTable } from "./sfnt/kern-table.ts";

export function cssWeight(bold: boolean): number {
  return bold ? 700 : 400;
}

/** A face in the engine's memory, which is freed when this object is no longer used. */
export class ParsedFace {
  readonly #engine: FontEngine;
  readonly #face: Face;
  readonly #kernTable: PairKerning | undefined;
  readonly #byWeight = new Map<number, FaceInstance>();
  readonly defaultInstance: FaceInstance;

  private constructor(
    engine: FontEngine,
    bytes: Uint8Array,
    readonly facts: FaceFacts,
  ) {
    this.#engine = engine;
    this.#face = new engine.Face(new engine.Blob(bytes));
    // The engine only reads kerning from GPOS, whereas a page also uses the older table.
    if (!this.#face.getTableFeatureTags("GPOS").includes("kern"))
      this.#kernTable = orElse(() => readKernTable(bytes), undefined);
    this.defaultInstance = this.instantiate({});
  }

  /** Parses a font with a single face. Undefined if it is invalid, or the engine hasn't loaded. */
  static parse(bytes: Uint8Array): ParsedFace | undefined {
    const engine = fontEngine();
    return orElse(() => {
      const facts = readFaceFacts(bytes);
      return engine && facts && new ParsedFace(engine, bytes, facts);
    }, undefined);
  }

  get isVariable(): boolean {
    return this.facts.tags.has("fvar");
  }

  instantiate(axes: Readonly<Record<string, number>>): FaceInstance {
    return new FaceInstance(this.#engine, this.#face, axes, this.#kernTable);
  }

  /** A variable face with the regular or bold weight. Undefined if this is its default. */
  instantiateWeight(bold: boolean): FaceInstance | undefined {
    const axis = this.facts.tags.has("HVAR") ? this.#face.getAxisInfos().wght : undefined;
    if (!axis) return undefined;
    const wght = clamp(cssWeight(bold), axis.min, axis.max);
    return wght === axis.default ? undefined : getOrCreate(this.#byWeight, wght, () => this.instantiate({ wght }));
  }
}
