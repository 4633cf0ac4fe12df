import { observer } from 'mobx-react-lite';
import { type MouseEvent, type PointerEvent, type ReactNode, Suspense, useEffect, useLayoutEffect, useRef } from 'react';
import { CatchError } from './catch-error';
import { DialogError, ErrorScreen } from './error-screen';
import { shared } from '../../../utils/registry';
import { KeyboardRouter, LayerContext } from '../keys/keyboard';
import { LastTapShield, noteTap, refuseSecondClick } from './last-tap';
import styles from './layers.module.css';
import { type Layer, navigator } from './navigator';
import { PageShownContext } from './page-shown';

/** The stack of pages and dialogs. Only what is in front can be touched, or hold the cursor. */
export const Layers = observer(function Layers() {
  const { layers } = navigator();
  const frontPage = layers.findLastIndex(({ kind }) => kind === 'page');
  const front = layers.at(-1)?.id;
  useLayoutEffect(() => shared(KeyboardRouter).changeFront(), [front]);
  useEffect(() => {
    const ended = new AbortController();
    for (const press of ['pointerdown', 'keydown']) window.addEventListener(press, navigator().notePress, { capture: true, signal: ended.signal });
    window.addEventListener('pointerdown', noteTap, { capture: true, signal: ended.signal });
    window.addEventListener('click', refuseSecondClick, { capture: true, signal: ended.signal });
    return () => ended.abort();
  }, []);
  return (
    <>
      {layers.map((layer, index) => {
        const View = layer.kind === 'page' ? PageLayer : DialogLayer;
        return (
          <div key={layer.id} className={index < frontPage ? styles.covered : styles.layer} data-layer onMouseDown={leaveFocus}>
            <LayerContext value={layer.id}>
              <PageShownContext value={index >= frontPage}>
                <View layer={layer}>{layer.render()}</View>
              </PageShownContext>
            </LayerContext>
          </div>
        );
      })}
      {/* Anew above whatever comes to the front. A tap on it leaves the cursor where it is. */}
      <div key={`shield ${front}`} className={styles.shield} onMouseDown={(event) => event.preventDefault()} />
      <LastTapShield of={layers.flatMap(({ kind, id }) => (kind === 'dialog' ? id : [])).join()} />
    </>
  );
});

/** A tapped button does not take the cursor: the Enter that ends a scanned code would press it once more. In a calendar it does, which Escape then closes. */
function leaveFocus(event: MouseEvent): void {
  const target = event.target as Element;
  if (target.closest('button') && !target.closest('[role=dialog]:not([aria-modal])')) event.preventDefault();
}

/** A dialog that has closed leaves the cursor where it was before, unless somebody has led it elsewhere. One that has followed it gives it back in the end. */
function giveBack({ id, focusedBefore }: Layer): void {
  const next = navigator().layers.find((other) => other.id > id);
  if (next) next.focusedBefore = focusedBefore;
  // The body has it again by itself; asked to, it would lay the page out once more.
  else if (document.activeElement === document.body && focusedBefore instanceof HTMLElement && focusedBefore !== document.body) focusedBefore.focus({ preventScroll: true });
}

interface LayerViewProps {
  layer: Layer;
  children: ReactNode;
}

function PageLayer({ children }: LayerViewProps) {
  return (
    <CatchError renderError={(error) => <ErrorScreen error={error} />}>
      <Suspense>{children}</Suspense>
    </CatchError>
  );
}

function DialogLayer({ layer, children }: LayerViewProps) {
  const box = useRef<HTMLDivElement>(null);
  const pressedBeside = useRef(false);

  // Not a button: a scanner ends its code with Enter, which would press it.
  useLayoutEffect(() => {
    if (!box.current?.contains(document.activeElement)) box.current?.focus({ preventScroll: true });
  }, []);
  // What lies below is covered, and no key is handed to it; only Tab could lead there. (`inert` would have the whole page styled anew, each time.)
  useEffect(() => {
    const comeBack = ({ target }: FocusEvent): void => {
      const other = (target as Element).closest('[data-layer]');
      if (layer === navigator().top && other && !other.contains(box.current)) box.current?.focus({ preventScroll: true });
    };
    document.addEventListener('focusin', comeBack);
    return () => document.removeEventListener('focusin', comeBack);
  }, [layer]);
  useEffect(() => () => giveBack(layer), [layer]);

  const isBeside = ({ target, currentTarget }: { target: EventTarget; currentTarget: EventTarget }) => target === currentTarget;
  return (
    <div
      className={styles.backdrop}
      onPointerDown={(event: PointerEvent) => (pressedBeside.current = isBeside(event))}
      onClick={(event) => layer.dismissible && pressedBeside.current && isBeside(event) && layer.close()}
    >
      <div ref={box} className={styles.dialog} role="dialog" aria-modal tabIndex={-1}>
        <CatchError renderError={(error) => <DialogError error={error} close={() => layer.close()} />}>
          <Suspense>{children}</Suspense>
        </CatchError>
      </div>
    </div>
  );
}
