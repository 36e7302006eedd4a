/** The cloud-document service. Only the desktop's own view of it shows its pages. */
import { z } from "zod";

const ServicePageSchema = z.url({ protocol: /^https$/ });

/** Where documents lie that people work on together. */
export const SpaceSchema = z.object({ id: z.string().min(1), name: z.string(), url: ServicePageSchema });
export type Space = z.infer<typeof SpaceSchema>;

/** Leads to a page of the service, or to its start, and signs in on the way. It is good once. */
export const DocumentTicketSchema = z.object({ url: ServicePageSchema });

/** The code of a refused ticket, when the service no longer knows the account's login. */
export const DOCUMENTS_LOGIN_EXPIRED = "TESSARY_AUTH_EXPIRED";
