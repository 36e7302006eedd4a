/**
 * Attestations of the backend that a document belongs to a project. With one, a page can open the document without
 * naming a path.
 */
import { z } from "zod";
import { isProcessSecret, seal, type TokenCrypto, type TokenKind, unseal } from "./seal.ts";

const PPTX: ArtifactKind = { noun: "PPTX", prefix: "pptx-artifact:v1:", label: "quorvel:pptx-artifact-open:v1" };
const XLSX: ArtifactKind = { noun: "XLSX", prefix: "xlsx-artifact:v1:", label: "quorvel:xlsx-artifact-open:v0001" };
const LIFETIME_MS = 60_000;
const CLOCK_SKEW_MS = 5000;

interface ArtifactKind extends TokenKind {
  readonly noun: string;
}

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
    /** The folder whose `output` folder receives saves. */
    saveWorkspacePath: path.optional(),
    sourceRole: z.enum(["upload", "input", "output"]).optional(),
    threadId: id.optional(),
  })
  .refine(({ saveWorkspacePath, sourceRole }) => (saveWorkspacePath === undefined) === (sourceRole === undefined));
export type OfficeArtifactClaims = z.infer<typeof ClaimsSchema>;
export type OfficeArtifact = Omit<OfficeArtifactClaims, "version" | "issuedAt" | "expiresAt">;

const issuer =
  (kind: ArtifactKind) =>
  (crypto: TokenCrypto, processSecret: string, artifact: OfficeArtifact, now = Date.now()): string => {
    if (!isProcessSecret(processSecret)) throw new TypeError(`${kind.noun} artifact attestation issuer is invalid`);
    const lifetime = { issuedAt: now, expiresAt: now + LIFETIME_MS };
    return seal(crypto, kind, processSecret, { version: 1, ...artifact, ...lifetime });
  };

/** The caller has to make sure that a token is only used once. */
const verifier =
  (kind: ArtifactKind) =>
  (crypto: TokenCrypto, processSecret: string, token: string, now = Date.now()): OfficeArtifactClaims => {
    const opened = unseal(crypto, kind, processSecret, token);
    if (opened === undefined) throw new TypeError(`${kind.noun} artifact attestation is invalid`);
    const { data: claims } = ClaimsSchema.safeParse(opened);
    if (!claims) throw new TypeError(`${kind.noun} artifact attestation claims are invalid`);
    const { issuedAt, expiresAt } = claims;
    const lifetime = expiresAt - issuedAt;
    if (lifetime <= 0 || lifetime > LIFETIME_MS || issuedAt > now + CLOCK_SKEW_MS || expiresAt < now) {
      throw new TypeError(`${kind.noun} artifact attestation is expired or outside its validity window`);
    }
    return claims;
  };

export const issuePptxArtifactAttestation = issuer(PPTX);
export const verifyPptxArtifactAttestation = verifier(PPTX);
export const issueXlsxArtifactAttestation = issuer(XLSX);
export const verifyXlsxArtifactAttestation = verifier(XLSX);
