/** The add-in that shows the assistant beside a workbook in Excel. */
import { z } from "zod";

export const ExcelAddinStatusSchema = z.object({
  status: z.enum([
    /** There is no Excel, or no add-in for it. */
    "unavailable",
    "absent",
    /** Excel doesn't know it yet, but would trust where it comes from. */
    "certificate-ready",
    /** Excel has to be started again. */
    "waiting-for-excel",
    "ready",
  ]),
});
export type ExcelAddinStatus = z.infer<typeof ExcelAddinStatusSchema>["status"];

export const ExcelAddinProvisionSchema = z.object({
  /** The person knows that Windows will trust the certificate of the local services. */
  rootTrustConfirmed: z.literal(true),
  context: z.enum(["ui", "installer"]),
});
