/*
 * Searches pictures by words in a dialog and answers with the path of the one that was tapped,
 * once it has been copied. A search runs when the dialog opens, and again from the button or the
 * dialog's confirmation. `pictures` carries its state: null while one is under way, an empty list
 * where there is nothing to show, else the results. A tap downloads the large version and closes
 * the dialog with its path, which settles the promise of `choosePicture`.
 */
import { observer } from 'mobx-react-lite';
import { useEffect, useRef, useState } from 'react';
import { S } from '../../../l10n/localization-service';
import { ImageService, type PexelsImage } from '../../../services/pictures/image-service';
import { ScreenSize } from '../../../theme/responsive';
import { shared } from '../../../utils/registry';
import { TouchButton } from '../../kit/touch-button';
import { Wheel } from '../../kit/wheel';
import { DialogFrame } from '../../shell/layers/dialog-frame';
import { ask, type DialogProps } from '../../shell/layers/navigator';
import { allowSystemKeyboard } from '../../shell/keys/system-keyboard-gate';
import { MessageBar } from '../../shell/messages/message-bar';
import fields from '../../kit/fields.module.css';
import styles from './product-picture-library.module.css';

/** Finds a picture among those that anybody may use. Answers the path of the till's own copy. */
export const choosePicture = (query: string): Promise<string | undefined> => ask(PictureLibrary, { query }, { name: 'PictureLibrary' });

const PictureLibrary = observer(function PictureLibrary({ query, close }: { query: string } & DialogProps<string>) {
  const { width, height } = shared(ScreenSize);
  const [text, setText] = useState(query);
  /** Null while they are looked for. */
  const [pictures, setPictures] = useState<readonly PexelsImage[] | null>([]);
  // Taken as true until the service has answered, so that an empty list isn't blamed on a missing
  // setup too early. It does no more than choose between the two notes for an empty list.
  const [isSetUp, setSetUp] = useState(true);
  const [isDownloading, setDownloading] = useState(false);
  // Number of the newest search. It is a ref because searches begun in earlier renders must see
  // the current count, and counting needs no new render.
  const latest = useRef(0);

  const search = async (words: string): Promise<void> => {
    // Blank words change neither the pictures nor the count, so a search under way still delivers.
    if (!words.trim()) return;
    const search = ++latest.current;
    setPictures(null);
    const found = await shared(ImageService).searchPexelsImages(words.trim());
    // Confirming the dialog can start a search while another runs, though the button is disabled.
    // If search 1 answers after search 2 has begun, 1 is no longer the latest and its pictures are
    // dropped.
    if (search === latest.current) setPictures(found);
  };
  // `void` keeps the promise from React, which would take a returned value for the cleanup.
  useEffect(() => void search(query), [query]);
  useEffect(() => void shared(ImageService).isSetUp().then(setSetUp), []);

  const choose = async ({ large }: PexelsImage): Promise<void> => {
    setDownloading(true);
    // The service is given `query`, with which the dialog was opened, even where the picture was
    // found by words typed later.
    const path = await shared(ImageService).downloadAndSaveImage(large, query);
    if (path) return close(path);
    // Needed after a failure alone, as success has closed the dialog by now: the pictures can be
    // tapped again.
    setDownloading(false);
    MessageBar.show(S('picture_library.failed'), { kind: 'error', seconds: 4 });
  };
  return (
    <DialogFrame title={S('picture_library.title')} width={width * 0.8} height={height * 0.8} onConfirm={() => void search(text)}>
      <div className={styles.library}>
        <div className={styles.search}>
          <input className={fields.box} ref={allowSystemKeyboard} value={text} placeholder={S('picture_library.hint')} onChange={({ target }) => setText(target.value)} />
          <TouchButton kind="primary" disabled={!pictures} onClick={() => search(text)}>
            {S('common.search')}
          </TouchButton>
        </div>
        <div className={styles.pictures}>
          {pictures?.map((picture) => (
            <button type="button" key={picture.id} disabled={isDownloading} onClick={() => choose(picture)}>
              <img src={picture.small} alt="" loading="lazy" draggable={false} />
            </button>
          ))}
          {!pictures && <Wheel size={40} />}
          {pictures?.length === 0 && <p>{S(isSetUp ? 'picture_library.none' : 'picture_library.unset')}</p>}
        </div>
        {isDownloading && (
          <div className={styles.downloading}>
            <Wheel />
            {S('picture_library.downloading')}
          </div>
        )}
        <small>{S('picture_library.source')}</small>
      </div>
    </DialogFrame>
  );
});
