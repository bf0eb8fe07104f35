/*
 * Tracks whether files are being dragged over an element and hands them over when they are
 * dropped. The handlers share a depth counter, from which the highlight follows.
 */
import { type DragEvent, useRef, useState } from 'react';

/** Accepts files dropped on an element and ignores everything else. */
export function useFileDrop(onDrop: (files: File[]) => void) {
  const [isDragging, setIsDragging] = useState(false);
  // The pointer enters a child before it leaves its parent.
  const depth = useRef(0);

  function handle(event: DragEvent, nextDepth: number) {
    // Dragged text or links keep the browser's own behaviour.
    if (!event.dataTransfer.types.includes('Files')) return;
    event.preventDefault();
    event.dataTransfer.dropEffect = 'copy';
    // Moving into a child goes from 1 to 2 and back to 1, so the highlight doesn't flicker.
    depth.current = Math.max(0, nextDepth);
    setIsDragging(depth.current > 0);
  }

  return {
    isDragging,
    dropHandlers: {
      onDragEnter: (event: DragEvent) => handle(event, depth.current + 1),
      // Counts as inside even if no enter event was seen.
      onDragOver: (event: DragEvent) => handle(event, Math.max(1, depth.current)),
      onDragLeave: (event: DragEvent) => handle(event, depth.current - 1),
      onDrop(event: DragEvent) {
        event.preventDefault();
        event.stopPropagation();
        // No leave event follows a drop, so the count has to be reset here.
        depth.current = 0;
        setIsDragging(false);
        const files = [...event.dataTransfer.files];
        if (files.length > 0) onDrop(files);
      },
    },
  };
}
