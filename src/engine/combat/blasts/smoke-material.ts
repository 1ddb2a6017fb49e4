import { SpriteMaterial, type Texture } from 'three';

/** Smoke that the sky lights from above, however its picture is turned. */
export function smokeMaterial(map: Texture): SpriteMaterial {
  const material = new SpriteMaterial({ map, transparent: true, depthWrite: false, opacity: 0 });
  material.onBeforeCompile = (shader) => {
    shader.vertexShader = `varying float vLift;\n${shader.vertexShader}`.replace(
      'mvPosition.xy += rotatedPosition;',
      'mvPosition.xy += rotatedPosition;\nvLift = rotatedPosition.y / max(scale.x, scale.y);',
    );
    shader.fragmentShader = `varying float vLift;\n${shader.fragmentShader}`.replace(
      'outgoingLight = diffuseColor.rgb;',
      'outgoingLight = diffuseColor.rgb * (1.0 + 1.1 * vLift);',
    );
  };
  material.customProgramCacheKey = () => 'korvant-smoke';
  return material;
}
