/*
 * Proposes new goods from a photograph and lets somebody finish them in the product form, in a
 * dialog or as a view. One PhotoAssistant per mount holds the state, picture, proposal and similar
 * goods; the widgets read these and call capture or begin. Saving the form also hands product and
 * picture over for learning, then either leaves or starts the next round.
 */
import { observer } from 'mobx-react-lite';
import { type ReactNode, useEffect, useState } from 'react';
import { S } from '../../../l10n/localization-service';
import type { Product } from '../../../models/product';
import { ProductCatalogue } from '../../../services/products/search/product-catalogue';
import { TillScale } from '../../../services/scales/till-scale';
import { type AssistantState, learnNewProduct, PhotoAssistant } from '../../../services/voice/entry/photo-assistant';
import { shared } from '../../../utils/registry';
import { Badge } from '../../kit/badge';
import { BlobPicture } from '../../kit/blob-picture';
import { Notice } from '../../kit/notice';
import { TouchButton } from '../../kit/touch-button';
import { Wheel } from '../../kit/wheel';
import { ProductEditForm } from '../../products/form/product-edit-form';
import { BoxIcon, CameraIcon, CheckCircleIcon, ErrorIcon, RefreshIcon, ScaleIcon } from '../../shell/icons';
import type { DialogProps, PageProps } from '../../shell/layers/navigator';
import { CenteredToast } from '../../shell/messages/centered-toast';
import { EntryFrame, type EntryPlace } from './entry-frame';
import styles from './tamsu-assistant.module.css';
import { TouchedForm } from './touched-form';

/** New goods from a photograph, above whatever page is open. */
export const TamsuAssistantDialog = ({ close }: DialogProps<void>) => <Assistant leave={() => close()} />;

/** The same as a view of a page, which gives the way back: `args.goHome`. */
export const TamsuAssistantView = ({ args }: PageProps) => <Assistant embedded leave={args.goHome as () => void} />;

const Assistant = observer(function Assistant(place: EntryPlace) {
  // The function form builds the assistant once per mount; a plain argument would construct
  // another at every render.
  const [assistant] = useState(() => new PhotoAssistant());
  // Opens with the widget and closes when it goes. close is handed over as a bare function, as
  // touch is further down, so both have to work without being called on the assistant.
  useEffect(() => {
    assistant.open();
    return assistant.close;
  }, [assistant]);
  // The state picks the button: capture while waiting with isLoaded set, another attempt after
  // success or error, and none while capturing or analyzing.
  const { state, isLoaded, photograph, proposal } = assistant;
  const aside = (
    <>
      <div className={styles.preview}>{photograph ? <BlobPicture picture={photograph} /> : <Notice icon={<CameraIcon size={56} />} title={S('dialogs.tamsu_assistant.waiting_product')} />}</div>
      <Status assistant={assistant} />
      <Similar assistant={assistant} />
      {state === 'waiting' && isLoaded && (
        <TouchButton kind="primary" size="large" wide icon={<CameraIcon size={24} />} onClick={() => void assistant.capture()}>
          {S('dialogs.tamsu_assistant.manual_capture')}
        </TouchButton>
      )}
      {(state === 'success' || state === 'error') && (
        <TouchButton size="large" wide icon={<RefreshIcon size={24} />} onClick={() => void assistant.begin()}>
          {S('dialogs.tamsu_assistant.re_recognize')}
        </TouchButton>
      )}
    </>
  );
  // Keyed by its name, a proposal for other goods mounts a new form and does not inherit what was
  // typed for the last.
  return (
    <EntryFrame {...place} title={S('dialogs.tamsu_assistant.title')} subtitle={S('dialogs.tamsu_assistant.subtitle')} icon={<CameraIcon size={24} />} aside={aside}>
      {proposal ? (
        <Proposal key={proposal.name} assistant={assistant} proposal={proposal} leave={place.leave} />
      ) : (
        <Notice icon={<BoxIcon size={56} />} title={S('dialogs.tamsu_assistant.waiting_recognition')}>
          {S('dialogs.tamsu_assistant.auto_fill_hint')}
        </Notice>
      )}
    </EntryFrame>
  );
});

function Proposal({ assistant, proposal, leave }: { assistant: PhotoAssistant; proposal: Product; leave: () => void }) {
  // Does nothing without a photograph. The promise is not awaited, so saving goes on at once and
  // the outcome comes later as a toast.
  const learn = (product: Product): void => void (assistant.photograph && learnAndTell(product, assistant.photograph));
  return (
    <TouchedForm onTouch={assistant.touch}>
      <ProductEditForm
        product={proposal}
        onCancel={leave}
        onSaved={(product) => {
          // Starts before isOpen is looked at, so the product is learned even when somebody has
          // already left.
          learn(product);
          // Whoever has left meanwhile stays where they are.
          if (assistant.isOpen) leave();
        }}
        onSavedAndContinue={(product) => {
          // Has to come before begin: it reads the photograph at once, and a new round may replace
          // that.
          learn(product);
          void assistant.begin();
        }}
      />
    </TouchedForm>
  );
}

/**
 * The product is already saved when this runs, so a failure here is only a warning and undoes
 * nothing.
 */
async function learnAndTell(product: Product, photograph: Blob): Promise<void> {
  if (await learnNewProduct(product, photograph)) CenteredToast.success(`${S('dialogs.tamsu_assistant.ai_learn_success')}: ${product.name}`);
  else CenteredToast.warning(S('dialogs.tamsu_assistant.ai_learn_failed'));
}

const icons: Readonly<Record<AssistantState, ReactNode>> = {
  waiting: <ScaleIcon size={20} />,
  capturing: <CameraIcon size={20} />,
  analyzing: <Wheel size={20} />,
  success: <CheckCircleIcon size={20} />,
  error: <ErrorIcon size={20} />,
};

/**
 * An error takes the role alert, which screen readers announce at once; other states wait their
 * turn as status. The weight is turned into whole grams, 0.2504 giving 250g, and bdi keeps number
 * and unit in order within right-to-left text.
 */
const Status = observer(function Status({ assistant: { state, message, isLoaded } }: { assistant: PhotoAssistant }) {
  return (
    <p className={styles.status} data-state={state} role={state === 'error' ? 'alert' : 'status'}>
      {icons[state]}
      <span>{message}</span>
      <Badge color={isLoaded ? 'success' : 'grey'}>
        <bdi dir="ltr">{Math.round(shared(TillScale).weight * 1000)}g</bdi>
      </Badge>
    </p>
  );
});

/** Does not keep anybody from saving: two kinds of goods can be called alike. */
const Similar = observer(function Similar({ assistant: { similar, proposal } }: { assistant: PhotoAssistant }) {
  // Ids that the catalogue does not find drop out, because flatMap flattens the empty array away;
  // the order of the rest is kept.
  const products = similar.flatMap((id) => shared(ProductCatalogue).findById(id) ?? []);
  if (!proposal || !products.length) return null;
  // Only the first product decides the wording, and its name must match exactly.
  const isSame = products[0]!.name === proposal.name;
  return (
    <div className={styles.similar}>
      <span>{isSame ? S('dialogs.tamsu_assistant.same_name_exists_with_name', { name: proposal.name }) : S('dialogs.tamsu_assistant.similar_exists')}</span>
      {products.map(({ id, name }) => (
        <Badge key={id} color="warning">
          {name}
        </Badge>
      ))}
    </div>
  );
});
