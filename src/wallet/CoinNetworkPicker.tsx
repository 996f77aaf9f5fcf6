import { type KeyboardEvent, useRef } from 'react';
import { CoinArt } from '@/ui/CoinArt';
import { ListSection } from '@/ui/ListSection';
import { indexForKey } from '@/ui/rovingFocus';
import { useTexts } from '@/ui/useTexts';
import './coinNetworkPicker.css';

const NETWORK_NAMES: Readonly<Record<string, string>> = { SOL: 'Solana', BTC: 'Bitcoin' };

const networkDisplayName = (code: string) => NETWORK_NAMES[code] ?? code;

/** "USDT · Solana" */
export const coinNetworkText = (coin: string, network: string) => `${coin} · ${networkDisplayName(network)}`;

interface Option {
  value: string;
  hint?: string;
}

interface TilesProps {
  kind: 'coin' | 'network';
  options: readonly Option[];
  value: string;
  onChange: (value: string) => void;
  ariaLabel: string;
}

/** A radio group of tiles. */
function Tiles({ kind, options, value, onChange, ariaLabel }: TilesProps) {
  const tiles = useRef<(HTMLButtonElement | null)[]>([]);
  const checked = options.findIndex((option) => option.value === value);
  const tabStop = Math.max(checked, 0);

  const move = (event: KeyboardEvent<HTMLElement>) => {
    const focused = tiles.current.indexOf(document.activeElement as HTMLButtonElement | null);
    const index = indexForKey(event.key, focused >= 0 ? focused : tabStop, options.length);
    const option = options[index];
    if (!option) return;
    event.preventDefault();
    tiles.current[index]?.focus();
    if (option.value !== value) onChange(option.value);
  };

  return (
    <div className="vq-coins" data-kind={kind} role="radiogroup" aria-label={ariaLabel} onKeyDown={move}>
      {options.map((option, index) => (
        // biome-ignore lint/a11y/useSemanticElements: a tile with a drawing and two lines
        <button
          key={option.value}
          ref={(tile) => {
            tiles.current[index] = tile;
          }}
          type="button"
          className="vq-coins__item"
          role="radio"
          aria-checked={index === checked}
          tabIndex={index === tabStop ? 0 : -1}
          onClick={() => option.value !== value && onChange(option.value)}
          data-value={option.value}
        >
          <CoinArt code={option.value} size={28} />
          <span className="vq-coins__main">
            <span className="vq-coins__name vq-cut">
              {kind === 'coin' ? option.value : networkDisplayName(option.value)}
            </span>
            {option.hint && <span className="vq-coins__hint">{option.hint}</span>}
          </span>
        </button>
      ))}
    </div>
  );
}

interface CoinNetworkPickerProps {
  coins: readonly string[];
  /** '' while none is chosen */
  coin: string;
  onCoin: (coin: string) => void;
  /** those of the coin */
  networks: readonly Option[];
  network: string;
  onNetwork: (network: string) => void;
}

/** First a coin, then one of its networks. */
export function CoinNetworkPicker(props: CoinNetworkPickerProps) {
  const { coins, coin, onCoin, networks, network, onNetwork } = props;
  const t = useTexts();
  const coinLabel = t('uirDepositSelectCoin');
  const networkLabel = t('uirDepositSelectNetwork');
  const coinOptions = coins.map((value) => ({ value }));
  return (
    <>
      <ListSection plain title={coinLabel}>
        <Tiles kind="coin" ariaLabel={coinLabel} options={coinOptions} value={coin} onChange={onCoin} />
      </ListSection>
      {coin && (
        <ListSection plain title={networkLabel}>
          <Tiles kind="network" ariaLabel={networkLabel} options={networks} value={network} onChange={onNetwork} />
        </ListSection>
      )}
    </>
  );
}

interface CoinNetworkBadgeProps {
  coin: string;
  network: string;
}

/** Coin and network in one line, with the sign of the coin. */
export function CoinNetworkBadge({ coin, network }: CoinNetworkBadgeProps) {
  return (
    <span className="vq-coinbadge vq-latin">
      <CoinArt code={coin} size={20} />
      {coinNetworkText(coin, network)}
    </span>
  );
}
