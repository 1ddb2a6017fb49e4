import type { BufferGeometry, TypedArray } from 'three';

interface KeptKey {
  places?: TypedArray;
  placesVersion: number;
  corners?: TypedArray;
  cornersVersion: number;
  parts: unknown;
  key: string;
}

const geometryKeyCache = new WeakMap<BufferGeometry, KeptKey>();

/** A text that changes when a geometry's shape does. While it doesn't, the very same text comes back. */
export function geometryShapeKey(geometry: BufferGeometry): string {
  const { index, attributes, userData } = geometry;
  const { position } = attributes;
  const places = position?.array;
  const placesVersion = position ? ('data' in position ? position.data : position).version : 0;
  const cornersVersion = index?.version ?? 0;
  const parts: unknown = userData.nativeColliderParts;
  const kept = geometryKeyCache.get(geometry);
  const isSame =
    kept &&
    kept.places === places &&
    kept.placesVersion === placesVersion &&
    kept.corners === index?.array &&
    kept.cornersVersion === cornersVersion &&
    kept.parts === parts;
  if (isSame) return kept.key;
  const text = new TextEncoder().encode(JSON.stringify(parts ?? []));
  const key = `${position?.count ?? 0}:${position?.itemSize ?? 0}:${hashes([places, index?.array, text])}`;
  geometryKeyCache.set(geometry, { places, placesVersion, corners: index?.array, cornersVersion, parts, key });
  return key;
}

/** FNV-1a, and a second one that mixes otherwise. */
function hashes(arrays: readonly (TypedArray | undefined)[]): string {
  let first = 2166136261 | 0;
  let second = 2654435769 | 0;
  for (const array of arrays) {
    if (!array) continue;
    const bytes = new Uint8Array(array.buffer, array.byteOffset, array.byteLength);
    for (let at = 0; at < bytes.length; at++) {
      first = Math.imul(first ^ bytes[at]!, 16777619);
      second = Math.imul(second + bytes[at]!, 2246822519) ^ (second >>> 13);
    }
  }
  return `${first >>> 0}:${second >>> 0}`;
}
