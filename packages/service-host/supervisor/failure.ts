/** A failure whose code the launcher shows. */
export class HostFailure extends Error {
  constructor(
    readonly code: string,
    message: string,
  ) {
    super(message);
  }

  static from(error: unknown, code = "LOCAL_SERVICE_START_FAILED"): HostFailure {
    if (error instanceof HostFailure) return error;
    return new HostFailure(code, error instanceof Error ? error.message : String(error));
  }
}
