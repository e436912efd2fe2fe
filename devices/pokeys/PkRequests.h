#pragma once

#include "devices/pokeys/PkDevice.h"

/*
    What a device can be asked for besides its pulse engine; the results are PkResult. What they send and what they bring stands
    in the device's record. Pins are given by index, from 0.
*/

/** The functions of all pins, with all that belongs to them. */
int pkPinConfigRead (PkDevice& device);
int pkPinConfigWrite (PkDevice& device);

int pkDigitalInputsRead (PkDevice& device);
int pkDigitalOutputsWrite (PkDevice& device);
/** Both in one. */
int pkDigitalIoExchange (PkDevice& device);
int pkOutputSet (PkDevice& device, uint32_t pin, bool on);
int pkInputGet (PkDevice& device, uint32_t pin, uint8_t& value);
int pkAnalogInputsRead (PkDevice& device);
int pkAnalogInputsReadTo (PkDevice& device, std::array<int32_t, 7>& values);
int pkCountersRead (PkDevice& device);

int pkPwmConfigRead (PkDevice& device);
int pkPwmConfigWrite (PkDevice& device);
int pkPwmDutyWrite (PkDevice& device);
using PkPwmDuties = std::array<uint32_t, 6>;
using PkPwmSwitches = std::array<uint8_t, 6>;
/** Another period; all else stays as the device has it. With switches, all duties become 0. */
int pkPwmReadThenWrite (PkDevice& device, uint32_t period);
int pkPwmReadThenWrite (PkDevice& device, uint32_t period, const PkPwmSwitches& enabled);
int pkPwmSetDuties (PkDevice& device, const PkPwmDuties& duties);
int pkPwmSetChannel (PkDevice& device, uint32_t channel, bool enabled, uint32_t duty);
/** For the next request that sends it. */
int pkPwmSetChannel (PkDevice& device, uint32_t channel, uint32_t duty);

// The record of a pin. Nothing is sent.
int pkPinSetFunction (PkDevice& device, uint32_t pin, uint8_t value);
int pkPinGetFunction (const PkDevice& device, uint32_t pin, uint8_t& value);
int pkPinSetOutput (PkDevice& device, uint32_t pin, uint8_t value);
int pkPinGetInput (const PkDevice& device, uint32_t pin, uint8_t& value);
int pkPinGetAnalog (const PkDevice& device, uint32_t pin, int32_t& value);

// Only the device knows what these are for.
int pkReadWord38 (PkDevice& device);
int pkWriteWord39 (PkDevice& device);
int pkBytesDARead (PkDevice& device);
int pkBytesDAWrite (PkDevice& device);
int pkCommand7 (PkDevice& device, uint8_t value);
int pkReadCommand7State (PkDevice& device, uint8_t& value);
int pkReadWordList (PkDevice& device, std::vector<uint16_t>& words);
using PkBlockBB = std::array<uint8_t, 49>;
int pkReadBlocksBB (PkDevice& device, std::array<PkBlockBB, 4>& blocks);
int pkCommand50 (PkDevice& device);
int pkCommand52 (PkDevice& device);
