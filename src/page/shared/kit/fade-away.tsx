import { useLayoutEffect, useRef } from 'react';

const FADE_MS = 80;

/**
 * Last child of whatever opens above the page. That closes at once, so that the keyboard goes on without waiting, and
 * only its picture fades.
 */
export function FadeAway() {
  const mark = useRef<HTMLSpanElement>(null);
  useLayoutEffect(() => {
    return () => {
      if (matchMedia('(prefers-reduced-motion: reduce)').matches) return;
      const layer = mark.current?.closest('body > *, dialog > *');
      if (layer instanceof HTMLElement) fadePicture(layer);
    };
  }, []);
  return <span ref={mark} hidden />;
}

function fadePicture(layer: HTMLElement): void {
  const picture = layer.cloneNode(true) as HTMLElement;
  picture.inert = true;
  picture.ariaHidden = 'true';
  for (const dialog of picture.querySelectorAll('[role]')) dialog.removeAttribute('role'); // nobody takes it for open
  for (const frame of picture.querySelectorAll('iframe')) {
    frame.removeAttribute('src'); // it would load again
    frame.removeAttribute('srcdoc');
  }
  layer.after(picture);
  for (const entrance of picture.getAnimations({ subtree: true })) entrance.cancel();
  copyScrolling(layer, picture);
  const fading = picture.animate({ opacity: 0 }, { duration: FADE_MS, easing: 'ease-in' });
  fading.onfinish = () => picture.remove();
}

function copyScrolling(from: HTMLElement, to: HTMLElement): void {
  const copies = to.querySelectorAll('*');
  from.querySelectorAll('*').forEach(({ scrollTop }, index) => {
    if (scrollTop) copies[index]?.scrollTo(0, scrollTop);
  });
}
