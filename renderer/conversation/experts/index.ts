/** The screens for creating, finding and changing experts. */
export { ExpertScreen } from "./expert-screen.tsx";
export { ExpertsScreen } from "./experts-screen.tsx";
export { EditExpertScreen, NewExpertScreen } from "./form/form-screens.tsx";
export { takeFromMarket } from "./market.tsx";
