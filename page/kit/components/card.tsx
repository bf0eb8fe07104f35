/*
 * Plain div wrappers that give a card its frame, inner spacing and text styles. They share no
 * state, so nesting and order are up to the caller. Each passes its other attributes on and joins
 * the caller's className after its own classes.
 */
import type { ComponentProps } from 'react';
import { joinClassNames } from './class-names.ts';

export function Card({ className, ...attributes }: ComponentProps<'div'>) {
  return (
    <div
      {...attributes}
      className={joinClassNames(
        'rounded-card border border-ds-hairline-default-default border-solid bg-ds-neutral-subtle-default shadow-card',
        className,
      )}
    />
  );
}

export function CardHeader({ className, ...attributes }: ComponentProps<'div'>) {
  return (
    <div
      {...attributes}
      className={joinClassNames('flex flex-col gap-stack-related p-card-inset', className)}
    />
  );
}

/**
 * A div, so it adds no heading to the page's outline unless the caller supplies one.
 */
export function CardTitle({ className, ...attributes }: ComponentProps<'div'>) {
  return (
    <div
      {...attributes}
      className={joinClassNames(
        'font-semibold text-ds-ink-default-default text-ds-text-title tracking-tight',
        className,
      )}
    />
  );
}

export function CardDescription({ className, ...attributes }: ComponentProps<'div'>) {
  return (
    <div
      {...attributes}
      className={joinClassNames('text-ds-ink-muted-default text-ds-text-base', className)}
    />
  );
}

/**
 * Has no top padding, because a header above already ends with its own inset.
 */
export function CardContent({ className, ...attributes }: ComponentProps<'div'>) {
  return <div {...attributes} className={joinClassNames('p-card-inset pt-0', className)} />;
}
