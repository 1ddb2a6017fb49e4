import type { WebGLRenderer } from 'three';
import type { QualityLevel } from '../../../catalogues/ids';

interface GraphicsInfo {
  gpu: string;
  quality: QualityLevel;
  /** Inner width and height of the window in px. */
  viewport: [number, number];
  pixelRatio: number;
  /** Of the last rendered frame. */
  drawCalls: number;
  triangles: number;
  renderFrames: number;
}

type MeasuredRenderer = Pick<WebGLRenderer, 'getContext' | 'getPixelRatio' | 'info'>;

export function graphicsInfo(
  renderer: MeasuredRenderer,
  quality: QualityLevel,
  window: { innerWidth: number; innerHeight: number },
): GraphicsInfo {
  const context = renderer.getContext();
  const unmasked = context.getExtension('WEBGL_debug_renderer_info');
  const { render } = renderer.info;
  return {
    gpu: String(context.getParameter(unmasked ? unmasked.UNMASKED_RENDERER_WEBGL : context.RENDERER)),
    quality,
    viewport: [window.innerWidth, window.innerHeight],
    pixelRatio: renderer.getPixelRatio(),
    drawCalls: render.calls,
    triangles: render.triangles,
    renderFrames: render.frame,
  };
}
