/** For shells round the planet that are shaded by the ray through them. They lie behind everything, but are never cut by the far plane. */
export const RAY_VERTEX = /* glsl */ `
varying vec3 vRay;
varying vec3 vToCentre;
void main() {
  vRay = ( modelMatrix * vec4( position, 1.0 ) ).xyz - cameraPosition;
  vToCentre = modelMatrix[ 3 ].xyz - cameraPosition;
  gl_Position = projectionMatrix * modelViewMatrix * vec4( position, 1.0 );
  gl_Position.z = 0.99999 * gl_Position.w;
}
`;
