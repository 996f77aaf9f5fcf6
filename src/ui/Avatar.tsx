import { type ReactNode, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { OFFICIAL_ACCOUNT_ID } from '@/format/names';
import './avatar.css';
import { AppLogoMark } from './AppLogoMark';
import {
  AVATAR_NEUTRAL_COLORS,
  AVATAR_SYSTEM_COLORS,
  type AvatarSize,
  avatarInitial,
  avatarPalette,
  avatarPaletteSlot,
  avatarSizePx,
  resolveAvatarUrl,
} from './avatarLook';
import { noteShownPicture, shownPictureOf } from './shownPictures';
import { usePictureLoading } from './usePictureLoading';

export { type AvatarSize, avatarInitial, avatarPalette, avatarPaletteSlot, avatarSizePx, resolveAvatarUrl };

interface AvatarProps {
  /** user or group ID; chooses the colour */
  id?: string;
  name?: string;
  /** URL or relative media path of the picture */
  src?: string;
  isGroup?: boolean;
  deleted?: boolean;
  size?: AvatarSize;
  /** in place of any picture */
  icon?: ReactNode;
  /** the app's mark; by default for the official account */
  logo?: boolean;
  online?: boolean;
  /** the row that the online dot lies on */
  ring?: 'page' | 'pinned';
}

const GroupGlyph = () => (
  <svg className="vq-av__group" viewBox="0 0 24 24" fill="currentColor" aria-hidden="true">
    <g opacity="0.7">
      <circle cx="16.5" cy="8" r="3.2" />
      <path d="M10.8 18.6a5.8 5.8 0 0 1 11.4 0 .7.7 0 0 1-.7.8h-10a.7.7 0 0 1-.7-.8" />
    </g>
    <circle cx="8.8" cy="8.4" r="3.8" />
    <path d="M2 19.7a6.9 6.9 0 0 1 13.6 0 .8.8 0 0 1-.8.9h-12a.8.8 0 0 1-.8-.9" />
  </svg>
);

interface PictureProps {
  /** as stored with the person or group */
  source: string;
  url: string;
}

/** Lies over the initial once it has loaded; a picture that fails leaves the initial. */
function Picture({ source, url }: PictureProps) {
  /** seen elsewhere before, perhaps in another size: there from the first moment */
  const [known] = useState(() => shownPictureOf(source));
  const { state, onLoad, onError } = usePictureLoading(known === url);
  if (state === 'failed') return null;
  return (
    <>
      {known && known !== url && (
        <img className="vq-av__img" src={known} alt="" decoding="sync" draggable={false} data-loaded="true" />
      )}
      <img
        className="vq-av__img"
        src={url}
        alt=""
        decoding={known === url ? 'sync' : 'async'}
        draggable={false}
        data-loaded={state === 'loaded' ? 'true' : undefined}
        onLoad={() => {
          noteShownPicture(source, url);
          onLoad();
        }}
        onError={onError}
      />
    </>
  );
}

export function Avatar(props: AvatarProps) {
  const { id, name, src, isGroup, deleted, size = 'lg', icon, online, ring = 'page' } = props;
  const { t } = useTranslation();
  const hasLogo = !icon && !deleted && (props.logo ?? id === OFFICIAL_ACCOUNT_ID);
  const url = deleted || icon || hasLogo ? '' : resolveAvatarUrl(src, size);
  const dye = avatarPalette(avatarPaletteSlot(id || name));
  const colors = icon ? AVATAR_SYSTEM_COLORS : deleted ? AVATAR_NEUTRAL_COLORS : dye;
  const initial = deleted ? '?' : avatarInitial(name, isGroup);
  const label = name || (isGroup ? t('placeholder.groupAvatar') : undefined);

  const avatar = (
    <span
      className={`vq-av vq-av--${size}`}
      role="img"
      aria-label={label}
      aria-hidden={label ? undefined : true}
      data-vq-role={hasLogo ? 'avatar-logo' : icon ? 'avatar-icon' : 'avatar'}
      data-logo={hasLogo ? 'true' : undefined}
      style={{ background: colors.bg, color: colors.text }}
    >
      {hasLogo ? (
        <AppLogoMark className="vq-logo" />
      ) : icon ? (
        <span className="vq-av__icon" aria-hidden="true">
          {icon}
        </span>
      ) : initial ? (
        <span aria-hidden="true">{initial}</span>
      ) : (
        <GroupGlyph />
      )}
      {src && url && <Picture key={url} source={src} url={url} />}
    </span>
  );
  if (!online) return avatar;
  return (
    <span className="vq-av-wrap" data-online="true" data-ring={ring}>
      {avatar}
      <span className="vq-av-wrap__dot" data-vq-role="avatar-online" />
    </span>
  );
}
