/** The backend's word that a presentation lies in a project. With it a page has one opened, and names no path. */
import { z } from "zod";
import { isProcessSecret, seal, type TokenCrypto, type TokenKind, unseal } from "./seal.ts";

const ATTESTATION: TokenKind = { prefix: "pptx-artifact:v1:", label: "quorvel:pptx-artifact-open:v1" };
const LIFETIME_MS = 60_000;
const CLOCK_SKEW_MS = 5000;

const path = z.string().min(1).max(8192);
const id = z.string().min(1).max(512);

const ClaimsSchema = z
  .strictObject({
    version: z.literal(1),
    filePath: path,
    projectPath: path,
    userId: id,
    issuedAt: z.int(),
    expiresAt: z.int(),
    /** Saves go into its `output` folder. */
    saveWorkspacePath: path.optional(),
    sourceRole: z.enum(["upload", "input", "output"]).optional(),
    threadId: id.optional(),
  })
  .refine(({ saveWorkspacePath, sourceRole }) => (saveWorkspacePath === undefined) === (sourceRole === undefined));
export type PptxArtifactClaims = z.infer<typeof ClaimsSchema>;
export type PptxArtifact = Omit<PptxArtifactClaims, "version" | "issuedAt" | "expiresAt">;

export function issuePptxArtifactAttestation(
  crypto: TokenCrypto,
  processSecret: string,
  artifact: PptxArtifact,
  now = Date.now(),
): string {
  if (!isProcessSecret(processSecret)) throw new TypeError("PPTX artifact attestation issuer is invalid");
  return seal(crypto, ATTESTATION, processSecret, {
    version: 1,
    ...artifact,
    issuedAt: now,
    expiresAt: now + LIFETIME_MS,
  });
}

/** That it is used only once is for the caller to see to. */
export function verifyPptxArtifactAttestation(
  crypto: TokenCrypto,
  processSecret: string,
  token: string,
  now = Date.now(),
): PptxArtifactClaims {
  const opened = unseal(crypto, ATTESTATION, processSecret, token);
  if (opened === undefined) throw new TypeError("PPTX artifact attestation is invalid");
  const { data: claims } = ClaimsSchema.safeParse(opened);
  if (!claims) throw new TypeError("PPTX artifact attestation claims are invalid");
  const { issuedAt, expiresAt } = claims;
  const lifetime = expiresAt - issuedAt;
  if (lifetime <= 0 || lifetime > LIFETIME_MS || issuedAt > now + CLOCK_SKEW_MS || expiresAt < now) {
    throw new TypeError("PPTX artifact attestation is expired or outside its validity window");
  }
  return claims;
}
