/*
 * Puts together five sections of the settings from ready-made cards, each as a start and an end
 * list handed to CardColumns. The section table fetches this module through dynamic imports, so
 * the first of these sections to be opened brings the cards of all five with it. The cards get no
 * props: each finds its own services and settings, and a list decides just column and order.
 * Within a column the names of the components serve as React keys, so they must differ.
 */
import { AlipayNfcCard } from '../../widgets/payments/alipay-nfc-card';
import { PaymentChannelsCard } from '../../widgets/payments/payment-channels-card';
import { PaymentSwitches } from '../../widgets/payments/payment-switches';
import { CameraConfigWidget } from '../../widgets/cameras/camera-config-widget';
import { CustomerDisplayCard } from '../../widgets/displays/customer-display-card';
import { CustomerWindowCard, DisplayLayoutCard, MemberCodeCard } from '../../widgets/displays/customer-display-cards';
import { DisplayMediaCard } from '../../widgets/displays/display-media-card';
import { AiLearnSyncPanel } from '../../widgets/recognition/learning-exchange-card';
import { PanCameraCard } from '../../widgets/recognition/pan-camera-card';
import { RecognitionCard, RecognitionModelCard } from '../../widgets/recognition/recognition-card';
import { RecognitionOptionsCard } from '../../widgets/recognition/recognition-options-card';
import { QuickWeighCard } from '../../widgets/scales/quick-weigh-card';
import { ScaleModeCard } from '../../widgets/scales/scale-mode-card';
import { TillScaleCard } from '../../widgets/scales/till-scale-card';
import { SpeechCard } from '../../widgets/voice/speech-card';
import { CardColumns } from './card-columns';
import { ClearingCard, ClockCard, OperationLogCard, SurveillanceCard, SystemParametersCard } from './maintenance-cards';
import { OperationModeCard, TouchOptionsCard } from './mode-settings';

/**
 * ClearingCard may stand here for everybody, since it draws nothing unless the user type is
 * 'phone'.
 */
export const SystemSection = () => <CardColumns start={[PaymentSwitches, PaymentChannelsCard, AlipayNfcCard]} end={[SurveillanceCard, SystemParametersCard, OperationLogCard, ClockCard, ClearingCard]} />;

/**
 * Opened by the section with the key 'other'.
 */
export const DevicesSection = () => <CardColumns start={[ScaleModeCard, SpeechCard, QuickWeighCard]} end={[CustomerDisplayCard, CameraConfigWidget]} />;

export const RecognitionSection = () => <CardColumns start={[RecognitionCard, RecognitionModelCard, TillScaleCard, RecognitionOptionsCard]} end={[PanCameraCard, AiLearnSyncPanel]} />;

export const CustomerDisplaySection = () => <CardColumns start={[CustomerWindowCard, DisplayLayoutCard, MemberCodeCard]} end={[DisplayMediaCard]} />;

/**
 * TouchOptionsCard offers its choices while operationMode is 'touch', so it stands beside the card
 * where the mode is chosen.
 */
export const ModeSection = () => <CardColumns start={[OperationModeCard]} end={[TouchOptionsCard]} />;
