/**
 * Companies often inspect encrypted connections, and sign them with a certificate of their own. Only the system knows
 * it, and Node doesn't ask the system by itself.
 */
import { once } from "node:events";
import tls from "node:tls";
import { Worker } from "node:worker_threads";

/** Earlier versions of Node don't have these functions. */
interface CertificateStore {
  getCACertificates?(kind: "default" | "system"): string[];
  setDefaultCACertificates?(certificates: readonly string[]): void;
}

const { getCACertificates, setDefaultCACertificates }: typeof tls & CertificateStore = tls;

/** On a managed Mac, the system takes many seconds to answer, during which the thread is blocked. */
const ASK_SYSTEM = `require("node:worker_threads").parentPort.postMessage(
  require("node:tls").getCACertificates("system"),
)`;

export async function trustSystemCertificates(): Promise<void> {
  if (!getCACertificates || !setDefaultCACertificates) return;
  const worker = new Worker(ASK_SYSTEM, { eval: true, execArgv: [] });
  const [found = []]: string[][] = await once(worker, "message");
  const known = new Set(getCACertificates("default").map((certificate) => certificate.trim()));
  const own = found.filter((certificate) => !known.has(certificate.trim()));
  if (own.length > 0) setDefaultCACertificates([...known, ...own]);
}
