const ADMISSION_MS = 5000;

/** One real key press or click admits one privileged action of that view, such as reading the clipboard. */
export class PptxTrustedInputBroker {
  readonly #recordedAt = new Map<number, number>();

  record(viewId: number): void {
    this.#recordedAt.set(viewId, Date.now());
  }

  consume(viewId: number): boolean {
    const recordedAt = this.#recordedAt.get(viewId);
    this.revoke(viewId);
    return recordedAt !== undefined && Date.now() - recordedAt <= ADMISSION_MS;
  }

  revoke(viewId: number): void {
    this.#recordedAt.delete(viewId);
  }
}
