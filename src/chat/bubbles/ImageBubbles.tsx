/*
 * Draws messages with one picture, one video or a group of pictures, all through `Media`. Sizes
 * and addresses are cleaned up first, so that missing values reach it as undefined. For a group,
 * the grid measures its own width, gives it with the sizes of the pictures to `layoutImageGroup`
 * and places the cells where the result says. A caption wraps the finished media in a column of
 * set width.
 */
import { type CSSProperties, type ReactNode, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { readCssPx } from '@/base/cssValues';
import { formatMediaDuration } from '@/format/duration';
import { MOBILE_NS } from '@/i18n/i18n';
import type { ImMessage } from '@/im/types';
import { Media, thumbBoxOf } from '@/media/Media';
import { imageCaptionOf } from '@/messages/messageMedia';
import './imageBubbles.css';
import { layoutImageGroup } from './imageGroupLayout';
import { MessageText } from './RichText';
import { probeMediaOnFailure, useMediaExpired } from './saveMessageMedia';

interface MediaMessageProps {
  message: ImMessage;
  onOpen?: () => void;
}

/**
 * Zero, negative numbers and NaN count as missing, so that the `??` chains go on to the next copy.
 */
const positive = (value: unknown) => (typeof value === 'number' && value > 0 ? value : undefined);
const textOf = (value: unknown) => (typeof value === 'string' && value ? value : undefined);

/** The size of a picture and the address of its smallest copy. */
function pictureOf({ pictureElem }: ImMessage) {
  // The size is looked for in the source first, then in the big copy and the snapshot; the address
  // goes the other way round, to load as little as possible.
  const { sourcePicture: source, bigPicture: big, snapshotPicture: snapshot } = pictureElem ?? {};
  return {
    width: positive(source?.width) ?? positive(big?.width) ?? positive(snapshot?.width),
    height: positive(source?.height) ?? positive(big?.height) ?? positive(snapshot?.height),
    thumbSrc: textOf(snapshot?.url) ?? textOf(big?.url) ?? textOf(source?.url),
  };
}

/** Too tall for the box: only a part of it is seen. */
function isLongImage(width: number | undefined, height: number | undefined): boolean {
  // A square or wide picture is never "long", however much of it is cut off.
  if (!width || !height || height <= width) return false;
  const box = thumbBoxOf(width, height);
  // Compares the shape of the box with that of the picture. A picture of 500 by 2000 has 0.25; in
  // a box of 100 by 200, which has 0.5, the difference of 0.25 marks it as long. The margin of
  // 0.01 lets small rounding differences of the box pass.
  return box !== undefined && Math.abs(box.width / box.height - width / height) > 0.01;
}

// Captions

/** Below this width a caption would be a column of single words. */
const CAPTIONED_MIN_WIDTH = 200;

function Captioned({ caption, width, children }: { caption: string; width: number; children: ReactNode }) {
  return (
    <span className="vq-captioned" style={{ '--vq-captioned-w': `${width}px` } as CSSProperties}>
      <span className="vq-captioned__media">{children}</span>
      <MessageText text={caption} />
    </span>
  );
}

// One picture or video

export function ImageBubbleMedia({ message, onOpen }: MediaMessageProps) {
  // Keys are looked up in the mobile texts first and then in the general ones.
  const { t } = useTranslation([MOBILE_NS, 'translation'], { nsMode: 'fallback' });
  const expired = useMediaExpired(message);
  const picture = pictureOf(message);
  const { width, height } = picture;
  const caption = imageCaptionOf(message);
  const media = (
    <Media
      {...picture}
      expired={expired}
      expiredText={t('mediaExpiredImage')}
      label={t('messageDescription.imageMessage')}
      onFailed={probeMediaOnFailure}
      onOpen={onOpen}
      fill={Boolean(caption)}
    />
  );
  const content = (
    <span className="vq-imgbub" data-vq-role="image-message">
      {media}
      {!expired && isLongImage(width, height) && (
        <span className="vq-imgbub__long" data-vq-role="long-image-tag">
          {t('uirChatLongImage')}
        </span>
      )}
    </span>
  );
  if (!caption) return content;
  // The column is as wide as the picture's box but not below the minimum: a box of 120 gives 200,
  // one of 260 stays 260, and an unknown size gives 200. The inner box keeps the picture's own
  // height, and `fill` is set on the media whenever there is a caption.
  const box = thumbBoxOf(width, height);
  const shownWidth = Math.max(box?.width ?? 0, CAPTIONED_MIN_WIDTH);
  return (
    <Captioned caption={caption} width={shownWidth}>
      <span className="vq-captioned__box" style={{ height: box?.height }}>
        {content}
      </span>
    </Captioned>
  );
}

export function VideoBubbleMedia({ message, onOpen }: MediaMessageProps) {
  const { t } = useTranslation(MOBILE_NS);
  const expired = useMediaExpired(message);
  const { snapshotUrl, snapshotWidth, snapshotHeight, duration } = message.videoElem ?? {};
  return (
    <span className="vq-imgbub" data-vq-role="video-message">
      <Media
        kind="video"
        thumbSrc={textOf(snapshotUrl)}
        width={positive(snapshotWidth)}
        height={positive(snapshotHeight)}
        expired={expired}
        expiredText={t('mediaExpiredVideo')}
        durationText={positive(duration) ? formatMediaDuration(duration) : undefined}
        onFailed={probeMediaOnFailure}
        onOpen={onOpen}
      />
    </span>
  );
}

// Pictures that were sent together

const GROUP_WIDTH = 240;

interface GroupCellProps extends MediaMessageProps {
  label: string;
}

function GroupCell({ message, label, onOpen }: GroupCellProps) {
  const { t } = useTranslation(MOBILE_NS);
  return (
    <Media
      {...pictureOf(message)}
      fill
      compact
      label={label}
      expired={useMediaExpired(message)}
      expiredText={t('mediaExpiredImage')}
      onFailed={probeMediaOnFailure}
      onOpen={onOpen}
    />
  );
}

interface ImageGroupProps {
  members: ImMessage[];
  onOpen?: (message: ImMessage) => void;
}

function ImageGroupGrid({ members, onOpen }: ImageGroupProps) {
  const { t } = useTranslation(MOBILE_NS);
  const grid = useRef<HTMLDivElement>(null);
  // The usual width is taken for granted, so that the row has its height before it is measured.
  const [maxWidth, setMaxWidth] = useState(GROUP_WIDTH);
  // The observer also reports once right after `observe`, so the real width arrives without a
  // resize.
  useLayoutEffect(() => {
    if (!grid.current) return;
    const observer = new ResizeObserver(([entry]) => {
      const width = Math.floor(entry?.contentRect.width ?? 0);
      // A width of 0, as for an element that isn't displayed, is passed over, and the last usable
      // width stays.
      if (width > 0) setMaxWidth(width);
    });
    observer.observe(grid.current);
    return () => observer.disconnect();
  }, []);

  const sizes = members.map((member) => {
    // An unknown size is written as 0, so each member keeps its place in the list.
    const { width = 0, height = 0 } = pictureOf(member);
    return `${width}x${height}`;
  });
  // The sizes as one text, such as "800x600,0x0". `members` may be a new array on each render;
  // text is compared by value, so the layout is worked out again only when a size or the width
  // changes.
  const sizeKey = sizes.join();
  const layout = useMemo(() => {
    // Reads the sizes back out of the key, so that the memo depends on nothing but its listed
    // values.
    const images = sizeKey.split(',').map((size) => {
      const [width, height] = size.split('x').map(Number);
      return { width, height };
    });
    // The CSS values are read only when the layout is worked out; a change to them alone doesn't
    // cause that.
    const minSide = readCssPx('--vrel-size-media-group-min-side') ?? 0;
    const spacing = readCssPx('--vrel-size-media-group-gap') ?? 0;
    return layoutImageGroup(images, { maxWidth, minSide, spacing });
  }, [sizeKey, maxWidth]);

  const total = members.length;
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is for forms
    <div
      ref={grid}
      className="vq-imggroup"
      role="group"
      aria-label={t('imageGroup.label', { count: total })}
      data-vq-role="imggroup"
      style={{ height: layout.height }}
    >
      {layout.cells.map(({ x, y, width, height, row, col }, index) => {
        // Cells and members are matched by position, so the layout has to keep the order of its
        // input.
        const member = members[index];
        // Even an empty key splits into one entry, so a layout for no members may still hold a
        // cell without a picture.
        if (!member) return null;
        return (
          <div
            key={member.clientMsgID}
            className="vq-imggroup__cell"
            data-vq-role="imggroup-cell"
            data-row={row}
            data-col={col}
            style={{ left: x, top: y, width, height }}
          >
            <GroupCell
              message={member}
              label={t('imageGroup.cell', { index: index + 1, total })}
              onOpen={onOpen && (() => onOpen(member))}
            />
          </div>
        );
      })}
    </div>
  );
}

/** A group says what its last picture says. */
export const groupCaptionOf = (members: readonly ImMessage[]): string => {
  // Captions of earlier pictures are not shown. An empty group has no last picture and gives an
  // empty text.
  const last = members.at(-1);
  return last ? imageCaptionOf(last) : '';
};

export function ImageGroupFromMembers(props: ImageGroupProps) {
  const caption = groupCaptionOf(props.members);
  const grid = <ImageGroupGrid {...props} />;
  // With a caption the column takes the usual group width, and the grid inside still measures what
  // it really gets.
  if (!caption) return grid;
  return (
    <Captioned caption={caption} width={GROUP_WIDTH}>
      {grid}
    </Captioned>
  );
}
