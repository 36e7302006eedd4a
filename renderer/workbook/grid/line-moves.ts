import {
  InsertColMutation,
  InsertRowMutation,
  MoveColsMutation,
  MoveRowsMutation,
  RemoveColMutation,
  RemoveRowMutation,
} from "@univerjs/sheets";

/** Mutations that insert, remove or move whole rows or columns. */
export const LINE_MOVES: readonly string[] = [
  ...[InsertRowMutation, RemoveRowMutation, MoveRowsMutation],
  ...[InsertColMutation, RemoveColMutation, MoveColsMutation],
].map(({ id }) => id);
