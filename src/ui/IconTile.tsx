import type { ReactNode } from 'react';
import './iconTile.css';

/** The face of a file or a link in a list. */
export const IconTile = ({ children }: { children: ReactNode }) => <span className="vq-ftile">{children}</span>;
