/** FNV-1a over the bytes of an array of floats, as eight hexadecimal digits. */
export function fnvHash(array: Float32Array): string {
  const bytes = new Uint8Array(array.buffer, array.byteOffset, array.byteLength);
  let hash = 2166136261;
  for (let index = 0; index < bytes.length; index++) hash = Math.imul(hash ^ bytes[index]!, 16777619);
  return (hash >>> 0).toString(16).padStart(8, '0');
}
