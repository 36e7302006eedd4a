/** The cloud-document service. Its pages are only shown in the desktop's own view. */
import { z } from "zod";

const ServicePageSchema = z.url({ protocol: /^https$/ });

/** A space for documents that several people work on. */
export const SpaceSchema = z.object({ id: z.string().min(1), name: z.string(), url: ServicePageSchema });
export type Space = z.infer<typeof SpaceSchema>;

/** An address that leads to a page of the service and signs the person in. It can be used once. */
export const DocumentTicketSchema = z.object({ url: ServicePageSchema });

/** The code of a refusal when the service no longer accepts the account's login. */
export const DOCUMENTS_LOGIN_EXPIRED = "TESSARY_AUTH_EXPIRED";
