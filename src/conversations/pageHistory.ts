import { createContext } from 'react';
import { createStore } from 'zustand';
import { newHistory } from '@/messages/historyState';

/** The history of the page that a message is drawn on; nothing is listed outside of a chat. */
export const PageHistory = createContext(createStore(() => newHistory('')));
