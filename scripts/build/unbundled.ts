/** Packages that look for WebAssembly or optional modules beside their own files, so they aren't bundled. */
export const UNBUNDLED = [
  "@homebridge/dbus-native",
  "@napi-rs/canvas",
  "harfbuzzjs",
  "node-sqlite3-wasm",
  "pdfjs-dist",
  "x11",
];
