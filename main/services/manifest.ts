/** The list of local services, and the validation of such lists. */

export interface ServiceManifestEntry {
  readonly id: string;
  readonly port: number;
  /** The service's health check. Its kind is "http", with a path, or "tcp". */
  readonly probe?: { readonly kind: string; readonly path?: string };
  readonly dependsOn?: readonly string[];
  /** The type of the process that runs the service, which is one of `MODES`. */
  readonly mode: string;
  readonly packaged: boolean;
  readonly notes: string;
}

const MODES = ["service-host", "desktop", "external"];
const HOSTED = { mode: "service-host", packaged: true };

export const SERVICES: readonly ServiceManifestEntry[] = [
  { id: "storage", port: 6399, ...HOSTED, notes: "REDIS_PORT moves it, where the backend doesn't embed its store." },
  {
    id: "api",
    port: 3004,
    probe: { kind: "http", path: "/health" },
    dependsOn: ["storage"],
    ...HOSTED,
    notes: "API_SERVER_PORT moves it. Its health answer names the product.",
  },
  {
    id: "frontend",
    port: 3003,
    probe: { kind: "http", path: "/" },
    dependsOn: ["api"],
    ...HOSTED,
    notes: "FRONTEND_PORT moves it.",
  },
];

export function validateServiceManifest(manifest: readonly ServiceManifestEntry[]): { ok: boolean; errors: string[] } {
  const errors = [
    ...manifest.flatMap((entry, index) => [...problemsOf(entry, index, manifest)]),
    ...cyclesIn(manifest),
  ];
  return { ok: errors.length === 0, errors };
}

function* problemsOf(entry: ServiceManifestEntry, index: number, manifest: readonly ServiceManifestEntry[]) {
  const { id, port, mode, probe, dependsOn = [] } = entry;
  const earlier = manifest.slice(0, index);
  if (!id) yield "service id must not be empty";
  else if (earlier.some((other) => other.id === id)) yield `duplicate service id: ${id}`;

  if (!Number.isInteger(port) || port < 1 || port > 65_535) {
    yield `port out of range 1-65535 for ${id || "(empty id)"}: ${port}`;
  } else if (earlier.some((other) => other.port === port)) {
    yield `duplicate port for ${id}: ${port}`;
  }

  if (!MODES.includes(mode)) yield `mode must be one of 'service-host' | 'desktop' | 'external' for ${id}: ${mode}`;

  if (probe?.kind === "http") {
    if (!probe.path?.startsWith("/"))
      yield `probe.path must be a non-empty path starting with "/" for ${id}: ${probe.path}`;
  } else if (probe && probe.kind !== "tcp") {
    yield `probe.kind must be 'http' or 'tcp' for ${id}: ${probe.kind}`;
  }

  for (const needed of dependsOn) {
    const isKnown = manifest.some((other) => other.id === needed);
    if (needed === id) yield `dependsOn must not reference itself for ${id}`;
    else if (!isKnown) yield `dependsOn references unknown service id for ${id}: ${needed}`;
  }
}

function cyclesIn(manifest: readonly ServiceManifestEntry[]): string[] {
  const needs = new Map(manifest.map(({ id, dependsOn = [] }) => [id, dependsOn.filter((needed) => needed !== id)]));
  const visited = new Set<string>();
  const walk = (id: string, path: readonly string[]): string[] => {
    if (path.includes(id)) return [`dependsOn cycle detected: ${[...path.slice(path.indexOf(id)), id].join(" -> ")}`];
    if (visited.has(id)) return [];
    visited.add(id);
    return (needs.get(id) ?? []).flatMap((needed) => walk(needed, [...path, id]));
  };
  return manifest.flatMap(({ id }) => walk(id, []));
}
