/** FNV-1a, as an unsigned 32-bit number. */
function fnv(codes: ArrayLike<number>): number {
  let hash = 2166136261;
  for (let index = 0; index < codes.length; index++) hash = Math.imul(hash ^ codes[index]!, 16777619);
  return hash >>> 0;
}

/** FNV-1a over the bytes of an array of floats, as eight hexadecimal digits. */
export function fnvHash(array: Float32Array): string {
  return fnv(new Uint8Array(array.buffer, array.byteOffset, array.byteLength))
    .toString(16)
    .padStart(8, '0');
}

/** A seed from a name. */
export function textHash(text: string): number {
  return fnv(Array.from(text, (letter) => letter.charCodeAt(0)));
}
