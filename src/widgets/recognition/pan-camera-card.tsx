/*
 * Lets somebody choose the camera over the pan, watch its picture and set the region that counts.
 * The card owns one PanPreview, which the region fields read for the size of the camera and the
 * live view fills while it is shown. Regions that are typed, dragged or adapted to a new picture
 * size all go to the chosen recogniser through setRegion, and are read back with storedRegion.
 * Without a working camera, a notice with the reason takes the place of the picture.
 */
import { compareStructural } from 'mobx';
import { observer } from 'mobx-react-lite';
import { type ReactNode, useEffect, useState } from 'react';
import { S } from '../../l10n/localization-service';
import type { CameraEntry } from '../../services/cameras/camera';
import { CameraManager } from '../../services/cameras/camera-manager';
import { chosenRecogniser } from '../../services/recognition/chosen-recogniser';
import type { Region } from '../../services/recognition/pan-region';
import { Placement } from '../../services/recognition/placement';
import { storedRegion } from '../../services/recognition/stored-region';
import { saveSettings, setting } from '../../services/shell/stored-settings';
import { shared } from '../../utils/registry';
import { wholeNumber } from '../../utils/whole-number';
import { Dropdown } from '../kit/dropdown';
import { KeptField } from '../kit/kept-field';
import { Notice } from '../kit/notice';
import { SettingCard } from '../kit/setting-card';
import { TouchButton } from '../kit/touch-button';
import { Wheel } from '../kit/wheel';
import { CameraIcon, PlayIcon, RefreshIcon } from '../shell/icons';
import { usePageShown } from '../shell/layers/page-shown';
import { CenteredToast } from '../shell/messages/centered-toast';
import { LearnedGoodsButtons } from './learned-goods-buttons';
import styles from './pan-camera-card.module.css';
import { PanPreview } from './pan-preview';
import { type Size, toArea, toDots } from './region-drag';
import { RoiSelector } from './region-selector';

/**
 * How many camera numbers are offered, from 0 to 5, when no camera has been listed.
 */
const fewestOffered = 6;
/**
 * An empty setting counts as camera 0. It stays text, as the values of the dropdown are.
 */
const chosenCamera = (): string => setting('ai_camera_index') || '0';

/** Which camera looks at the pan, and what part of its picture counts. While this is on screen, nothing is recognised for a till. */
export const PanCameraCard = observer(function PanCameraCard() {
  // Made by the initialiser, so one preview lasts as long as the card. It outlives LivePan, and so
  // RegionFields has a camera size even when no picture is shown.
  const [preview] = useState(() => new PanPreview());
  const [cameras, setCameras] = useState<readonly CameraEntry[]>([]);
  // Answers the count itself, because the cameras in the caller's closure are still those of the
  // earlier render.
  const find = async (): Promise<number> => {
    const found = await shared(CameraManager).list();
    setCameras(found);
    return found.length;
  };
  useEffect(() => void find(), []);
  // No weight on the scale reaches Infinity, so goods lying there do not set off recognition while
  // the camera is being aimed.
  usePageShown(() => shared(Placement).use({ triggerWeight: () => Infinity }));

  const findAgain = async (): Promise<void> => {
    if (!setting('ai_recognition_enabled')) return CenteredToast.warning(S('settings.ai_enable_first'));
    const count = await find();
    if (count) CenteredToast.success(S('settings.ai_cameras_found', { count }));
    else CenteredToast.warning(S('settings.ai_no_camera'));
    // Reopened even if no camera was listed, and after the toast, so that the message does not
    // wait for it.
    await shared(Placement).reopen();
  };
  const isOn = setting('ai_recognition_enabled');
  return (
    <SettingCard icon={<CameraIcon size={20} />} title={S('settings.ai_camera')}>
      <div className={styles.choice}>
        <Dropdown label={S('settings.ai_camera')} choices={choicesOf(cameras)} value={chosenCamera()} onChange={(index) => void choose(index)} />
        <TouchButton icon={<RefreshIcon size={20} />} onClick={findAgain}>
          {S('settings.ai_camera_refresh_btn')}
        </TouchButton>
      </div>
      <RegionFields preview={preview} />
      {isOn && shared(Placement).isSeeing ? <LivePan key={`${setting('ai_recognition_provider')} ${chosenCamera()}`} preview={preview} /> : <NoPan isOn={isOn} />}
      <LearnedGoodsButtons />
    </SettingCard>
  );
});

/** Those that are there, and the chosen one in any case. */
function choicesOf(cameras: readonly CameraEntry[]): { value: string; label: string }[] {
  const chosen = chosenCamera();
  if (cameras.length) {
    const choices = cameras.map(({ index, name }) => ({ value: String(index), label: `${index}: ${name}` }));
    // With cameras 0 and 1 listed and 3 chosen, 3 is added as not found. Otherwise the dropdown
    // would hold a value that is not among its choices.
    return choices.some(({ value }) => value === chosen) ? choices : [...choices, { value: chosen, label: S('settings.ai_camera_not_found', { id: chosen }) }];
  }
  const usual = Array.from({ length: fewestOffered }, (_, index) => String(index));
  // The set drops the chosen number if it is among the usual ones: 2 adds nothing, 10 gives 0 to 5
  // and then 10. Sorting is by number, as text would put 10 before 2; what is no number sorts as
  // 0.
  return [...new Set([...usual, chosen])].toSorted((one, other) => (Number(one) || 0) - (Number(other) || 0)).map((value) => ({ value, label: S('settings.ai_camera_item', { id: value }) }));
}

async function choose(index: string): Promise<void> {
  // A camera that looks at members is refused before anything is saved, so the earlier choice
  // stays.
  if (shared(CameraManager).looksAtMembers(Number(index))) return CenteredToast.error(S('settings.ai_camera_taken'));
  await saveSettings({ ai_camera_index: index });
}

/**
 * Both conversions use the same camera size, so the result is in dots of that camera. The default
 * is evaluated on each call, and thus reads the region stored at that moment.
 */
const regionIn = (camera: Size, region = storedRegion()): Region => toDots(toArea(region, camera), camera);

const setRegion = async (region: Region): Promise<void> => (await chosenRecogniser()).setRoi(region);

/** What a field stands for that was left without a number. */
const usual: Region = { x: 0, y: 0, width: 600, height: 338 };

const RegionFields = observer(function RegionFields({ preview: { camera } }: { preview: PanPreview }) {
  const region = regionIn(camera);
  // One side is replaced in the region as shown, and the whole is fitted to the camera again
  // before it is stored. A width left without a number becomes 600 while the other three sides
  // keep their values.
  const keep = (side: keyof Region, typed: string): Promise<void> => setRegion(regionIn(camera, { ...region, [side]: wholeNumber(typed, usual[side]) }));
  return (
    <div className={styles.region}>
      {(['x', 'y', 'width', 'height'] as const).map((side) => (
        <KeptField key={side} isFigure label={S(`settings.ai_roi_${side}`)} value={String(region[side])} onKeep={(typed) => keep(side, typed)} />
      ))}
    </div>
  );
});

/**
 * The card gives this a key of provider and camera, so changing either mounts it anew and the
 * stream is started from the recogniser that is chosen then.
 */
const LivePan = observer(function LivePan({ preview }: { preview: PanPreview }) {
  // PanPreview binds its methods, so watch can be passed without its object. It answers the
  // function that stops the stream.
  usePageShown(preview.watch);
  const { address, isDark } = preview;
  // Must come before the check for an address: going dark also empties the address, and the view
  // would otherwise say that the camera is still opening.
  if (isDark) return <NoPicture icon={<CameraIcon size={44} />} title={S('settings.ai_camera_dark')} />;
  if (!address) return <Opening />;
  return (
    <>
      <DrawnRegion address={address} camera={preview.camera} />
      <p className={styles.status}>
        <span>{S('settings.ai_drag_roi')}</span>
        <span>{setting('ai_recognition_provider') === 'local' ? S('settings.ai_model_loaded', { model: S(`settings.ai_model_${setting('ai_model_type')}`) }) : S(`settings.ai_mode_${setting('ai_recognition_mode')}`)}</span>
      </p>
    </>
  );
});

const DrawnRegion = observer(function DrawnRegion({ address, camera }: { address: string; camera: Size }) {
  // One that was drawn for a larger picture counts as it is shown here.
  useEffect(() => {
    // Runs on mounting and when the size changes, not for each picture, since PanPreview replaces
    // its camera object only for a new size. Picture and size are set in one action, so the size
    // it starts with is not taken for that of the first picture.
    const stored = storedRegion();
    const shown = regionIn(camera);
    // A stored width of 0 is left alone. The comparison is by value because regionIn makes a new
    // object each time; by identity, an unchanged region would be stored again.
    if (stored.width > 0 && !compareStructural(stored, shown)) void setRegion(shown);
  }, [camera]);
  return <RoiSelector previewImage={address} region={regionIn(camera)} camera={camera} onRoiChanged={(region) => void setRegion(region)} />;
});

const NoPicture = (notice: { icon: ReactNode; title: string; children?: ReactNode; action?: ReactNode }) => (
  <div className={styles.empty}>
    <Notice {...notice} />
  </div>
);

const Opening = () => <NoPicture icon={<Wheel size={44} />} title={S('settings.ai_camera_opening')} />;

const NoPan = observer(function NoPan({ isOn }: { isOn: boolean }) {
  const { isOpening, reopen } = shared(Placement);
  // Being switched off is checked first, so that the button to open the camera is not offered
  // while recognition is disabled.
  if (!isOn) return <NoPicture icon={<CameraIcon size={44} />} title={S('settings.ai_enable_first')} />;
  if (isOpening) return <Opening />;
  const open = (
    <TouchButton kind="go" icon={<PlayIcon size={20} />} onClick={reopen}>
      {S('settings.ai_preview_start')}
    </TouchButton>
  );
  return (
    <NoPicture icon={<CameraIcon size={44} />} title={S('settings.ai_camera_failed')} action={open}>
      <Trouble />
    </NoPicture>
  );
});

/** What the recogniser says of itself. */
function Trouble() {
  const [trouble, tell] = useState('');
  // Asked once per mounting. NoPan drops this part while the camera is opening, so another failed
  // attempt mounts it again and fetches the message afresh. Until it arrives, the empty text shows
  // nothing.
  useEffect(() => void chosenRecogniser().then((recogniser) => tell(recogniser.statusMessage)), []);
  return trouble;
}
