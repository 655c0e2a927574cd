import type { IncomingMessage, ServerResponse } from 'node:http';

/** Piece by piece when asked so: players on iPhones take nothing else, and browsers can't seek without it. */
export function sendFile(request: IncomingMessage, response: ServerResponse, file: Buffer, type = 'application/octet-stream', status = 200): void {
  const [, from, to] = /^bytes=(\d+)-(\d*)$/.exec(request.headers.range ?? '') ?? [];
  const start = Number(from ?? NaN);
  if (!(start < file.length))
    return void response.writeHead(status, { 'Content-Type': type, 'Content-Length': file.length, 'Accept-Ranges': 'bytes' }).end(file);
  const piece = file.subarray(start, to ? Number(to) + 1 : undefined);
  const range = `bytes ${start}-${start + piece.length - 1}/${file.length}`;
  response.writeHead(206, { 'Content-Type': type, 'Content-Length': piece.length, 'Content-Range': range }).end(piece);
}
