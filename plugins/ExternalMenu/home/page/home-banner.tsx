/*
 * Shows the pictures of the home banner in turn. It starts with the built-in one, asks once for
 * the firm's, and replaces the list only if at least one has a web address. A picture that fails
 * to load is taken out, and when none is left the built-in one returns, so the list is never
 * empty.
 */
import { isWebAddress } from '@ob/renderer';
import { PB_LBM, processLog, textOf } from '@ob/trade';
import { classes } from '@ob/ui';
import { useEffect, useState } from 'react';
import { homeAnswer } from '../common/function-cards';
import { askHome } from './home-host';

interface Banner {
  id: string;
  filename: string;
  /**
   * Empty for the built-in picture, which is drawn as SVG in place of an image.
   */
  uri: string;
}

const EVERY = 6000;
const own: readonly Banner[] = [{ id: '-1', filename: '默认图片', uri: '' }];

/** Pictures that the firm sends, one after another; its own without them. */
export function HomeBanner({ isShown }: { isShown: boolean }) {
  const [banners, setBanners] = useState(own);
  const [current, setCurrent] = useState(0);
  const [isHeld, setHeld] = useState(false);
  useEffect(() => {
    void askHome(PB_LBM.HOME_QUERY_BANNERS, { labelid: 0 }).then((answer) => {
      const { data, fault } = homeAnswer(answer);
      // A fault comes with no rows, so the steps below find no pictures and the built-in one
      // stays.
      if (fault) processLog.error('[HomeBanner]', fault);
      const told = data.map(({ id, filename, uri }) => ({
        ...{ id: textOf(id), filename: textOf(filename), uri: textOf(uri) },
      }));
      const pictures = told.filter(({ uri }) => isWebAddress(uri));
      if (pictures.length) setBanners(pictures);
    });
  }, []);
  const count = banners.length;
  // Any change of isShown, isHeld or count starts a full 6 seconds anew, also when the pointer
  // leaves. With three pictures the places run 0, 1, 2, 0.
  useEffect(() => {
    if (!isShown || isHeld || count < 2) return;
    const timer = setInterval(() => setCurrent((at) => (at + 1) % count), EVERY);
    return () => clearInterval(timer);
  }, [isShown, isHeld, count]);
  return (
    <div className="home-banner" onPointerEnter={() => setHeld(true)} onPointerLeave={() => setHeld(false)}>
      {banners.map(({ id, filename, uri }, index) => (
        <div key={id} className={classes('slide', index === current && 'current')} aria-hidden={index !== current}>
          {uri ? (
            // one that doesn't come leaves the firm's own
            <img src={uri} alt={filename} onError={() => setBanners((all) => without(all, id))} />
          ) : (
            <OwnPicture />
          )}
        </div>
      ))}
      {count > 1 && (
        <nav>
          {banners.map(({ id, filename }, index) => (
            <button
              key={id}
              type="button"
              aria-label={filename}
              aria-pressed={index === current}
              onClick={() => setCurrent(index)}
            />
          ))}
        </nav>
      )}
    </div>
  );
}

/**
 * Called inside a state updater: two pictures that fail together are each taken from the latest
 * list, not from the one that was drawn.
 */
function without(all: readonly Banner[], id: string): readonly Banner[] {
  const others = all.filter((banner) => banner.id !== id);
  return others.length ? others : own;
}

const OwnPicture = () => (
  <svg role="img" aria-label="默认图片" viewBox="0 0 420 84" preserveAspectRatio="xMaxYMid slice">
    <path d="M0 70L40 58 80 64 120 44 160 52 200 30 240 40 280 22 320 30 360 12 420 4V84H0z" opacity=".13" />
    <path d="M0 70L40 58 80 64 120 44 160 52 200 30 240 40 280 22 320 30 360 12 420 4" className="line" />
  </svg>
);
