/** Fades in from slightly below; the caller sets the distance with `starting:translate-y-…`. */
export const ENTERING_CLASS =
  'transition-[opacity,translate] duration-180 ease-[cubic-bezier(0.32,0.72,0,1)] starting:opacity-0 motion-reduce:translate-y-0! motion-reduce:duration-120';
