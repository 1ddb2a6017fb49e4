/** A stored file as the request asks for it: whole, or the one range of bytes that players of videos want. */
export async function cachedAsset(request: Request, response: Response): Promise<Response> {
  const range = request.headers.get('Range');
  if (range === null) return response;
  const body = await response.arrayBuffer();
  const length = body.byteLength;
  const part = byteRange(range, length);
  if (!part) return new Response(null, { status: 416, headers: { 'Content-Range': `bytes */${length}` } });
  const { start, end } = part;
  const headers = new Headers(response.headers);
  headers.delete('Content-Encoding');
  headers.delete('Transfer-Encoding');
  headers.set('Content-Range', `bytes ${start}-${end}/${length}`);
  headers.set('Content-Length', String(end - start + 1));
  headers.set('Accept-Ranges', 'bytes');
  return new Response(body.slice(start, end + 1), { status: 206, statusText: 'Partial Content', headers });
}

/** First and last byte of a range header; undefined when it can't be met. */
function byteRange(header: string, length: number): { start: number; end: number } | undefined {
  const [, first = '', last = ''] = /^bytes=(\d*)-(\d*)$/i.exec(header) ?? [];
  if (!first && !last) return undefined;
  const start = first ? Number(first) : Math.max(0, length - Number(last));
  const end = first && last ? Math.min(length - 1, Number(last)) : length - 1;
  const isWhole = Number.isSafeInteger(start) && Number.isSafeInteger(end);
  return isWhole && start < length && end >= start ? { start, end } : undefined;
}
