const { fround, sqrt } = Math;

/**
 * The normals of triangles that share no corners, three numbers for each of their corners. They are those of three's
 * `computeVertexNormals` to the bit, which reads and writes every corner several times.
 */
export function flatNormals(positions: Float32Array): Float32Array {
  const normals = new Float32Array(positions.length);
  for (let at = 0; at < positions.length; at += 9) {
    const [x, y, z] = [positions[at + 3]!, positions[at + 4]!, positions[at + 5]!];
    const [ax, ay, az] = [positions[at]! - x, positions[at + 1]! - y, positions[at + 2]! - z];
    const [cx, cy, cz] = [positions[at + 6]! - x, positions[at + 7]! - y, positions[at + 8]! - z];
    const across = fround(cy * az - cz * ay);
    const up = fround(cz * ax - cx * az);
    const along = fround(cx * ay - cy * ax);
    const scale = 1 / (sqrt(across * across + up * up + along * along) || 1);
    for (let corner = at; corner < at + 9; corner += 3) {
      normals[corner] = across * scale;
      normals[corner + 1] = up * scale;
      normals[corner + 2] = along * scale;
    }
  }
  return normals;
}
