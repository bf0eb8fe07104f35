import mime from 'mime';

/** Determines the media type from a file's extension. */
export function mediaType(path: string): string {
  // Officially "ts" is a video format; in a workspace it is code.
  if (path.toLowerCase().endsWith('.ts')) return 'text/plain';
  return mime.getType(path) ?? 'application/octet-stream';
}
