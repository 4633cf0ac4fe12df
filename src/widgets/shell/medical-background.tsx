import type { ReactNode } from 'react';

/** The blue that lies behind the login and the sign-up screen. */
export const MedicalBackground = ({ children }: { children?: ReactNode }) => (
  <div style={{ height: '100%', background: 'linear-gradient(#dcebfa, #6b98d1 70%, #4a7fc1)' }}>{children}</div>
);
