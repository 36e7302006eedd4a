/**
 * Starts the service host. The services take longest to start and need nothing of the launcher, so they start before
 * the rest of it is loaded.
 */
import { randomBytes, randomUUID } from "node:crypto";
import { ended } from "../../../shared/index.ts";
import {
  chooseAgentPorts,
  editionId,
  readBundledDistributionPayload,
  readPackagedDistributionId,
} from "../../base/index.ts";
import {
  resolveServiceHostProfile,
  type ServiceHostHandle,
  type StartOptions,
  startManagedServices,
} from "../../services/index.ts";
import { logMain } from "../log.ts";
import { createPptxSurfaceBootstrap } from "../settings.ts";
import { type LaunchFacts, launchIdentity } from "../state.ts";

/** How this launch starts its services, both the first time and at every restart. */
export interface ServicePlan {
  readonly options: StartOptions & Required<Pick<StartOptions, "pptxSurfaceBootstrap">>;
  readonly serviceReadyTimeoutMs: number;
}

export interface FirstHost {
  readonly plan: ServicePlan;
  /** The host. Undefined if something else has to be done before it may start. */
  readonly handle: Promise<ServiceHostHandle> | undefined;
}

/**
 * The maximum time for the services to start. It is longer than the host's own limits, so that a failure is reported
 * with the host's code and not as a time-out.
 */
const NATIVE_SERVICE_READY_TIMEOUT_MS = 480_000;
const LEGACY_SERVICE_READY_TIMEOUT_MS = 420_000;

/** Starts the services. The start-up handles a failure, since it has a page to show it. */
export async function startFirstHost(facts: LaunchFacts): Promise<FirstHost> {
  process.env.QUORVEL_DESKTOP_CAPABILITY_TOKEN ||= randomBytes(32).toString("base64");
  // In development mode, the backend is started separately, with the ports from its own environment.
  if (!facts.development) await chooseAgentPorts();
  const plan = planServices(facts);
  const handle = facts.development || mayMoveData(facts) ? undefined : startManagedServices(plan.options);
  if (handle) void ended(handle);
  return { plan, handle };
}

/** Whether this launch may have to migrate data of earlier releases. No services may run meanwhile. */
function mayMoveData({ installation }: LaunchFacts): boolean {
  return installation.system === "darwin" || editionId(process.env, readPackagedDistributionId()) === "vespin";
}

function planServices(facts: LaunchFacts): ServicePlan {
  const { installation, development } = facts;
  const { profile, source } = resolveServiceHostProfile(installation, facts.args);
  if (!development) logMain(`service_host_profile=${profile} source=${source}`);
  // In development mode, the backend is started separately. Both processes get the same nonce from the environment.
  const nonce = development && process.env.QUORVEL_PPTX_SURFACE_NONCE;
  const xlsxNonce = (development && process.env.QUORVEL_XLSX_SURFACE_NONCE) || randomUUID();
  return {
    serviceReadyTimeoutMs: profile === "native" ? NATIVE_SERVICE_READY_TIMEOUT_MS : LEGACY_SERVICE_READY_TIMEOUT_MS,
    options: {
      ...launchIdentity(facts),
      installation,
      profile,
      pptxSurfaceBootstrap: createPptxSurfaceBootstrap(facts.pptxSurfaceMode, nonce),
      ...(facts.xlsxSurfaceMode !== "off" && { xlsxSurfaceNonce: xlsxNonce }),
      readBundledDistributionPayload: () => readBundledDistributionPayload(installation),
    },
  };
}
