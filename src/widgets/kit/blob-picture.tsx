import { useEffect, useRef } from 'react';

/** A picture that lies in memory, such as a photograph that was just taken. */
export function BlobPicture({ picture, className }: { picture: Blob; className?: string }) {
  const image = useRef<HTMLImageElement>(null);
  useEffect(() => {
    const address = URL.createObjectURL(picture);
    image.current!.src = address;
    return () => URL.revokeObjectURL(address);
  }, [picture]);
  return <img ref={image} className={className} alt="" />;
}
