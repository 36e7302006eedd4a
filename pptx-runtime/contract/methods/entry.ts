/** The type of an entry in the method table. */
import type { z } from "zod";
import { args, record } from "../../records/index.ts";

export type MethodTrait =
  /** May change the document, and so has the revision that it expects. */
  | "mutation"
  /** Connects the view to a document if it succeeds. */
  | "binding"
  /** Has no answer. */
  | "oneWay"
  /** Needs the desktop, so the API service passes it on to its platform. */
  | "platform"
  | "notInBatch"
  /** Isn't possible while any view edits the document's masters. */
  | "notInMaster";

export interface MethodEntry<
  Request extends z.ZodType = z.ZodType,
  Response extends z.ZodType = z.ZodType,
  Trait extends MethodTrait = MethodTrait,
> {
  /** The schema of the argument list. */
  readonly request: Request;
  readonly response: Response;
  readonly traits: readonly Trait[];
}

export function method<Request extends z.ZodType, Response extends z.ZodType, Trait extends MethodTrait = never>(
  request: Request,
  response: Response,
  ...traits: Trait[]
): MethodEntry<Request, Response, NoInfer<Trait>> {
  return { request, response, traits };
}

/** A change of the document whose only argument is a record of these fields. */
export function edit<Fields extends z.ZodRawShape, Response extends z.ZodType, Trait extends MethodTrait = never>(
  fields: Fields,
  response: Response,
  ...traits: Trait[]
) {
  const all: (Trait | "mutation")[] = ["mutation", ...traits];
  return method(args(record(fields)), response, ...all);
}

export function onPlatform<Request extends z.ZodType, Response extends z.ZodType, Trait extends MethodTrait = never>(
  request: Request,
  response: Response,
  ...traits: Trait[]
) {
  return method<Request, Response, Trait | "platform">(request, response, "platform", ...traits);
}
