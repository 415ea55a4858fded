/*
 * Shows one picture at a time out of a stack, moving on by a timer that rests while the pointer is
 * over it. The timer, the dots and the pointer all work through the same few states, and a change
 * of picture starts the wait again.
 */
import { useEffect, useState } from 'react';
import { classes } from '../../../ui/page/kit';
import { BuiltInPicture, builtInPictures } from './pictures';

const showEach = 8000;

/** The firm's pictures, one after the other. A built-in one stands in for each that can't be loaded. */
export function Carousel({ pictures }: { pictures: readonly string[] }) {
  const [shown, show] = useState(0);
  const [isHeld, hold] = useState(false);
  const [broken, setBroken] = useState<ReadonlySet<string>>(new Set());
  // Without pictures there is one empty address for each built-in one, so the timer and the dots
  // work the same way; an empty address draws no img.
  const places = pictures.length ? pictures : builtInPictures.map(() => '');
  // The timer may count one past the end: with three places, 3 % 3 leads back to 0.
  const current = shown % places.length;

  useEffect(() => {
    if (isHeld || places.length < 2) return;
    // Runs again whenever the picture changes or the pointer leaves, so a picture picked by its
    // dot also gets its full eight seconds.
    const timer = setTimeout(() => show(current + 1), showEach);
    return () => clearTimeout(timer);
  }, [current, isHeld, places.length]);

  return (
    <aside className="pictures" onPointerEnter={() => hold(true)} onPointerLeave={() => hold(false)}>
      {places.map((address, index) => (
        <div key={address || `own ${index}`} className={classes('picture', index === current && 'shown')}>
          <BuiltInPicture index={index} />
          {address && !broken.has(address) && (
            <img src={address} alt="" onError={() => setBroken(new Set([...broken, address]))} />
          )}
        </div>
      ))}
      {places.length > 1 && (
        <div className="dots">
          {places.map((address, index) => (
            <button
              key={address || `own ${index}`}
              type="button"
              aria-label={`第${index + 1}张图片`}
              aria-current={index === current}
              onClick={() => show(index)}
            />
          ))}
        </div>
      )}
    </aside>
  );
}
