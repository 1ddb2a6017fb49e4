import { NeutralToneMapping, PCFShadowMap, SRGBColorSpace, WebGLRenderer, type WebGLRendererParameters } from 'three';
import { skipEmptyCalls } from './empty-calls';
import { installMatteLight } from './matte-light';
import { drawByProgram } from './program-order';
import { alignShadowTaps } from './shadow-taps';
import { skipDarkLamps } from './skip-dark-lamps';

/** The renderer of all worlds. */
export function createGameRenderer(parameters: WebGLRendererParameters): WebGLRenderer {
  installMatteLight();
  skipDarkLamps();
  alignShadowTaps();
  const renderer = new WebGLRenderer({ ...parameters, powerPreference: 'high-performance' });
  renderer.shadowMap.enabled = true;
  renderer.shadowMap.type = PCFShadowMap;
  renderer.outputColorSpace = SRGBColorSpace;
  renderer.toneMapping = NeutralToneMapping;
  renderer.toneMappingExposure = 1.04;
  drawByProgram(renderer);
  skipEmptyCalls(renderer);
  return renderer;
}
