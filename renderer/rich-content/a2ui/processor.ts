import { getOrCreate, isRecord } from "../../../shared/index.ts";
import { type DataMap, readContents, setDataByPath } from "./data-model.ts";

export interface ComponentEntry {
  readonly type: string;
  /** The share of the free space in a row or column. */
  readonly weight?: number;
  readonly properties: Readonly<Record<string, unknown>>;
}

export interface Surface {
  readonly id: string;
  readonly components: Map<string, ComponentEntry>;
  readonly dataModel: DataMap;
  /** Input without a bound path, by the ids of the nodes. */
  readonly unbound: Map<string, unknown>;
  /** The id of the root component. Undefined until the agent starts the rendering. */
  rootId?: string;
  /** The number of the batch in which the surface was created. */
  readonly batch: number;
}

function updateComponents({ components }: Surface, entries: unknown): void {
  for (const entry of Array.isArray(entries) ? entries : []) {
    if (!isRecord(entry) || !isRecord(entry.component)) continue;
    const [type, properties] = Object.entries(entry.component)[0] ?? [];
    const weight = typeof entry.weight === "number" ? entry.weight : undefined;
    if (type) components.set(String(entry.id), { type, weight, properties: isRecord(properties) ? properties : {} });
  }
}

/** Processes the messages that describe the surfaces of a chat message. */
export class A2UIProcessor {
  readonly surfaces = new Map<string, Surface>();
  /** The number of batches so far. */
  batches = 0;

  /** Returns whether any of the messages was valid. */
  processMessages(messages: readonly unknown[]): boolean {
    let understood = false;
    for (const message of messages.filter(isRecord)) {
      for (const kind of ["beginRendering", "surfaceUpdate", "dataModelUpdate", "deleteSurface"] as const) {
        const body = message[kind];
        if (!isRecord(body)) continue;
        understood = true;
        const surface = this.#surface(String(body.surfaceId ?? ""));
        if (kind === "beginRendering") surface.rootId = String(body.root ?? "root");
        else if (kind === "surfaceUpdate") updateComponents(surface, body.components);
        else if (kind === "deleteSurface") this.surfaces.delete(surface.id);
        else setDataByPath(surface.dataModel, String(body.path ?? "/"), readContents(body.contents));
      }
    }
    this.batches++;
    return understood;
  }

  #surface(id: string): Surface {
    return getOrCreate(this.surfaces, id, () => ({
      id,
      components: new Map(),
      dataModel: new Map(),
      unbound: new Map(),
      batch: this.batches,
    }));
  }
}
