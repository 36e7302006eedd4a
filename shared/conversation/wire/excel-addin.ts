/** The add-in that shows the assistant beside a workbook in Excel. */
import { z } from "zod";

export const ExcelAddinStatusSchema = z.object({
  status: z.enum([
    /** Excel or the add-in for it isn't installed. */
    "unavailable",
    "absent",
    /** Excel doesn't know the add-in yet, but would trust its origin. */
    "certificate-ready",
    /** Excel has to be restarted. */
    "waiting-for-excel",
    "ready",
  ]),
});
export type ExcelAddinStatus = z.infer<typeof ExcelAddinStatusSchema>["status"];

export const ExcelAddinProvisionSchema = z.object({
  /** The person has agreed that Windows will trust the certificate of the local services. */
  rootTrustConfirmed: z.literal(true),
  context: z.enum(["ui", "installer"]),
});
