import { getOrCreate, isRecord } from "../../../shared/index.ts";
import { type DataMap, readContents, setDataByPath } from "./data-model.ts";

export interface ComponentEntry {
  readonly type: string;
  /** Its share of the free room in a row or column. */
  readonly weight?: number;
  readonly properties: Readonly<Record<string, unknown>>;
}

export interface Surface {
  readonly id: string;
  readonly components: Map<string, ComponentEntry>;
  readonly dataModel: DataMap;
  /** What the person has entered where no path is bound, by the ids of the nodes. */
  readonly unbound: Map<string, unknown>;
  /** Absent until the agent says that it may be drawn. */
  rootId?: string;
  /** The batch that named it first. */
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

/** The surfaces of one chat message. */
export class A2UIProcessor {
  readonly surfaces = new Map<string, Surface>();
  /** How many it has been given. */
  batches = 0;

  /** Whether any of the messages was understood. */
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
