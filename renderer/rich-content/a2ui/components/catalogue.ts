import type { ComponentType } from "react";
import type { NodeProps } from "../surface-context.ts";
import { A2UIButton } from "./button.tsx";
import { AudioPlayer, Divider, Icon, Image, Text, Video } from "./content.tsx";
import { DateTimeInput } from "./date-time.tsx";
import { CheckBox, SliderField, TextField } from "./fields.tsx";
import { Card, Column, List, Modal, Row, Tabs } from "./layout.tsx";
import { MultipleChoice } from "./multiple-choice.tsx";

/** The components by the types that agents use. */
export const CATALOGUE: ReadonlyMap<string, ComponentType<NodeProps>> = new Map(
  Object.entries({
    Text,
    Image,
    Icon,
    Divider,
    Video,
    AudioPlayer,
    Row,
    Column,
    List,
    Card,
    Tabs,
    Modal,
    Button: A2UIButton,
    TextField,
    CheckBox,
    Slider: SliderField,
    DateTimeInput,
    MultipleChoice,
  }),
);
