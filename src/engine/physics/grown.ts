/** A copy with twice the room, for packed numbers that outgrew theirs. */
export function grown<T extends Float64Array | Float32Array | Int32Array>(numbers: T): T {
  const larger = new (numbers.constructor as new (length: number) => T)(2 * numbers.length);
  larger.set(numbers);
  return larger;
}
