import type { FlatGame } from '../start/flat-game';

/** For reports of failures and of speed. */
export function graphicsInfo({ host, stage, quality }: FlatGame) {
  const { renderer } = stage;
  const { width, height } = host.viewport();
  const context = renderer.getContext();
  const unmasked = context.getExtension('WEBGL_debug_renderer_info');
  // Of the last rendered frame.
  const { calls, triangles, frame } = renderer.info.render;
  return {
    gpu: String(context.getParameter(unmasked ? unmasked.UNMASKED_RENDERER_WEBGL : context.RENDERER)),
    quality: quality.level,
    viewport: [width, height],
    pixelRatio: renderer.getPixelRatio(),
    drawCalls: calls,
    triangles,
    renderFrames: frame,
  };
}
