/*
 * Turns a text into a QR code on a canvas. The layout is worked out once per text, and resizing
 * the window paints that same layout again.
 */
import { useEffect, useRef } from 'react';
import { drawQr, qrLayout } from './qr.ts';
import style from './tv.module.css';

const USUAL_SIZE = 320;

/** As large as its place, and as sharp as the screen. */
export function QrCanvas({ text, label }: { text: string; label: string }) {
  const ref = useRef<HTMLCanvasElement>(null);
  useEffect(() => {
    const layout = qrLayout(text);
    const draw = () => {
      const canvas = ref.current;
      const paper = canvas?.getContext('2d');
      if (!canvas || !paper || !layout) return;
      // A canvas 300 CSS pixels wide at a pixel ratio of 2 gets 600 pixels; a width of 0 counts as
      // 320.
      const size = Math.round((canvas.clientWidth || USUAL_SIZE) * (window.devicePixelRatio || 1));
      canvas.width = canvas.height = size;
      drawQr(paper, size, layout);
    };
    draw();
    window.addEventListener('resize', draw);
    return () => window.removeEventListener('resize', draw);
  }, [text]);
  return <canvas ref={ref} role="img" aria-label={label} className={style.qr} />;
}
