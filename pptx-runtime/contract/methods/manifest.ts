/** The channels and directions of the methods, which are derived from the method table. */
import { METHOD_TRAITS } from "../names.evaluated.ts";
import type { MethodTrait } from "./entry.ts";
import type { MethodWith, SlidesMethod } from "./table.ts";

/** The prefix for the channels of the methods and for the router's control channels. */
export const SLIDES_CHANNEL_PREFIX = "slides:native:";

interface PublicMethodRecord {
  readonly method: SlidesMethod;
  readonly channel: string;
  readonly documentMutation: boolean;
  readonly changesBinding: boolean;
}

export function channelOf(method: SlidesMethod): string {
  return SLIDES_CHANNEL_PREFIX + method.replace(/[A-Z]/g, (capital) => `-${capital.toLowerCase()}`);
}

export function isSlidesMethod(name: unknown): name is SlidesMethod {
  return typeof name === "string" && Object.hasOwn(METHOD_TRAITS, name);
}

export function hasTrait<Trait extends MethodTrait>(method: SlidesMethod, trait: Trait): method is MethodWith<Trait> {
  return METHOD_TRAITS[method]?.includes(trait) ?? false;
}

export const PUBLIC_SLIDES_API_INVOKE_METHODS: readonly SlidesMethod[] =
  Object.keys(METHOD_TRAITS).filter(isSlidesMethod);

export const PUBLIC_SLIDES_API_METHOD_MANIFEST: readonly PublicMethodRecord[] = PUBLIC_SLIDES_API_INVOKE_METHODS.map(
  (method) => ({
    method,
    channel: channelOf(method),
    documentMutation: hasTrait(method, "mutation"),
    changesBinding: hasTrait(method, "binding"),
  }),
);

export function methodsWith(trait: MethodTrait): ReadonlySet<SlidesMethod> {
  return new Set(PUBLIC_SLIDES_API_INVOKE_METHODS.filter((method) => hasTrait(method, trait)));
}

export const PUBLIC_SLIDES_API_INVOKE_METHOD_SET: ReadonlySet<string> = new Set(PUBLIC_SLIDES_API_INVOKE_METHODS);
export const PUBLIC_SLIDES_API_DOCUMENT_MUTATION_METHOD_SET = methodsWith("mutation");

export const PUBLIC_SLIDES_API_METHOD_BY_NAME: ReadonlyMap<string, PublicMethodRecord> = new Map(
  PUBLIC_SLIDES_API_METHOD_MANIFEST.map((entry) => [entry.method, entry]),
);
export const PUBLIC_SLIDES_API_METHOD_BY_CHANNEL: ReadonlyMap<string, PublicMethodRecord> = new Map(
  PUBLIC_SLIDES_API_METHOD_MANIFEST.map((entry) => [entry.channel, entry]),
);
