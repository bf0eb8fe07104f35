import { type ReactNode, useState } from 'react';

interface FallbackPictureProps {
  src?: string;
  className?: string;
  /** In place of a picture that is missing or can't be loaded. */
  children: ReactNode;
}

export function FallbackPicture({ src, className, children }: FallbackPictureProps) {
  const [failed, setFailed] = useState<string>();
  if (!src || src === failed) return children;
  return (
    <img
      src={src}
      alt=""
      loading="lazy"
      decoding="async"
      onError={() => setFailed(src)}
      className={className}
    />
  );
}
