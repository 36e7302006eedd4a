export interface VbaModule {
  readonly name: string;
  readonly type: "standard" | "document";
  readonly code: string;
}

/** A workbook's macros. They are written as they came. */
export interface VbaProject {
  /** The project's compound file. */
  readonly bytes: Uint8Array;
  readonly modules: readonly VbaModule[];
}
