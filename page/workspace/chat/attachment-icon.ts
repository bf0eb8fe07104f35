/*
 * Picks an attachment's icon by its file extension alone: five image formats get a picture, all
 * else a plain file.
 */
import { File, Image, type LucideIcon } from 'lucide-react';
import { extensionOf } from '#page/foundation/file-names.ts';

const IMAGE_EXTENSIONS = ['jpg', 'jpeg', 'png', 'gif', 'webp'];

export function attachmentIcon(fileName: string): LucideIcon {
  return IMAGE_EXTENSIONS.includes(extensionOf(fileName)) ? Image : File;
}
