import { makeAutoObservable, observableRef } from 'mobx';
import { Placement, type RecognitionPlace } from '../src/services/recognition/placement';
import { registerShared } from '../src/utils/registry';

/** A pan without a scale or a camera: the test says what has become of the goods on it. */
export function standInPlacement() {
  const pan = makeAutoObservable(
    {
      state: 'empty' as Placement['state'],
      place: null as RecognitionPlace | null,
      use(place: RecognitionPlace) {
        pan.place = place;
        return () => undefined;
      },
      lay: (state: Placement['state']) => void (pan.state = state),
    },
    { place: observableRef, use: false },
  );
  registerShared(Placement, pan as unknown as Placement);
  return pan;
}
