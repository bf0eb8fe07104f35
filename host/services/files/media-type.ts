import mime from 'mime';

/** The media type by a file's extension. */
export function mediaType(path: string): string {
  // Elsewhere "ts" is a video stream; in a workspace it is code.
  if (path.toLowerCase().endsWith('.ts')) return 'text/plain';
  return mime.getType(path) ?? 'application/octet-stream';
}
